/** What `MaterialDialog` and `ScrollableMaterialDialog` have in common. Texts come translated. */
export interface DialogProps {
  title?: string
  subtitle?: string
  icon?: string
  positive?: string
  negative?: string
  /** Emphasises the negative action, and makes it the one that Enter takes. */
  inversePrimaryAction?: boolean
  wide?: boolean
  persistent?: boolean
}

export const dialogWidth = (wide: boolean) => (wide ? 560 : 360)
