import { h, type FunctionalComponent } from 'vue'

/** The kit gives a busy button's spinner no name; the button itself says that it is busy. */
const Decoration: FunctionalComponent = (_, { slots }) =>
  h('div', { 'aria-hidden': true }, slots.default?.())

const field = {
  variant: 'outlined',
  density: 'comfortable',
  color: 'primary',
  rounded: 'lg',
}

const control = { color: 'primary', density: 'comfortable' }

/** The product's look, so that a screen only states where it departs from it. */
export const kitDefaults = {
  VAlert: { variant: 'tonal', rounded: 'lg' },
  VAutocomplete: field,
  VBtn: { variant: 'flat', rounded: 'pill', VProgressCircular: { tag: Decoration, color: null } },
  VCard: { variant: 'flat', color: 'surface1' },
  VCheckbox: control,
  VCombobox: field,
  // A dialog holds the focus, and would take it back from a menu that does not hold it too. Its capture
  // would move the focus on to its first button.
  VDialog: { captureFocus: false, VCard: { color: null }, VMenu: { retainFocus: true } },
  VFileInput: field,
  VList: { bgColor: 'transparent', color: 'primary' },
  VMenu: { offset: 4, VList: { density: 'compact', slim: true } },
  VNumberInput: field,
  VProgressCircular: { color: 'primary' },
  VProgressLinear: { color: 'primary', rounded: true },
  VRadioGroup: control,
  VSelect: field,
  VSlider: control,
  VSwitch: { ...control, inset: true, hideDetails: 'auto' },
  VTabs: { color: 'primary' },
  VTextarea: field,
  VTextField: field,
  VTooltip: { location: 'bottom', openDelay: 500 },
}
