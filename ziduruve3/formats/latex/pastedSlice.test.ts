/*
 * Checks the HTML that pasted content becomes for a LaTeX document, by searching the serialized
 * result for fragments.
 */
import { expect, test } from 'vitest'
import { adaptSliceToLatex } from './pastedSlice'

test('formulas, notes and citations of entries and scripts fit into LaTeX', () => {
  const latex = adaptSliceToLatex(
    '<p data-own-slice="html"><span data-source="inline-tex" tex="x^2">$x^2$</span>' +
      '<span data-source="reference" name="1">[^1]</span> ' +
      '<span data-source="citation" name="@a;@b">[@a;@b]</span> ' +
      '<span data-type="note" note="why?"></span></p>',
  )
  expect(latex).toContain('data-type="inline-tex" tex="x^2"')
  expect(latex).toContain('[^1]')
  expect(latex).toContain('data-type="citation" name="cite" id="a,b"')
  expect(latex).toContain('>[[why?]]<')
})

test('an aligned cell of a page does not align its table', () => {
  // Without `data-pm-slice`, this counts as a page, so the cell's style is dropped.
  const cells = '<table><tbody><tr><td><p style="text-align: right">1</p></td></tr></tbody></table>'
  expect(adaptSliceToLatex(cells)).not.toContain('align')
})
