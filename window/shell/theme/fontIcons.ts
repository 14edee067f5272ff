import iconSheet from '@mdi/font/css/materialdesignicons.min.css?raw'
import { useMemoize } from '@vueuse/core'
import { h, type Component, type VNode } from 'vue'

// The font's sheet is read as a table. Applied, its 7,000 rules would be indexed again whenever
// a page brings styles of its own.
const glyphOf = useMemoize((name: string) => {
  const rule = `.${name}::before{content:"\\`
  const at = iconSheet.indexOf(rule)
  if (at < 0) return ''
  const code = iconSheet.slice(at + rule.length, iconSheet.indexOf('"}', at))
  return String.fromCodePoint(Number.parseInt(code, 16))
})

/** Draws `mdi-<name>`; a name outside the font gives an empty box. */
export function drawFontIcon(name: string, tag: string | Component): VNode {
  return h(tag, { class: ['mdi', name], 'data-glyph': glyphOf(name) })
}
