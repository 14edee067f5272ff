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

/**
 * The kit gives the focus to the chosen line once its list has faded in, and takes it back from the line to
 * which an arrow key has moved on meanwhile. So the list is there at once.
 */
const choice = { ...field, menuProps: { transition: { css: false } } }

const control = { color: 'primary', density: 'comfortable' }

/** The product's look, so that a screen only states where it departs from it. */
export const kitDefaults = {
  VAlert: { variant: 'tonal', rounded: 'lg' },
  VAutocomplete: choice,
  VBtn: { variant: 'flat', rounded: 'pill', VProgressCircular: { tag: Decoration, color: null } },
  VCard: { variant: 'flat', color: 'surface1' },
  VCheckbox: control,
  VCombobox: choice,
  // A dialog holds the focus, and would take it back from a menu that does not hold it too. Its capture
  // would move the focus on to its first button.
  VDialog: { captureFocus: false, VCard: { color: null }, VMenu: { retainFocus: true } },
  VFileInput: field,
  VList: { bgColor: 'transparent', color: 'primary' },
  // By default, a menu that still grows lets a click through to what lies behind it.
  VMenu: { offset: 4, transition: 'fade-transition', VList: { density: 'compact', slim: true } },
  VNumberInput: field,
  VProgressCircular: { color: 'primary' },
  VProgressLinear: { color: 'primary', rounded: true },
  VRadioGroup: control,
  VSelect: choice,
  VSlider: control,
  VSwitch: { ...control, inset: true, hideDetails: 'auto' },
  VTabs: { color: 'primary' },
  VTextarea: field,
  VTextField: field,
  VTooltip: { location: 'bottom', openDelay: 500 },
}
