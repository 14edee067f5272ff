/*
 * Checks the HTML that `enexContentToHtml` makes of a note: void and empty elements, checklists,
 * code frames and task groups. The later tests feed it very large notes, to see that no words are
 * lost and that the event loop still turns.
 */
import { expect, test } from 'vitest'
import { enexContentToHtml, type EnexTask } from './enexContent'

/**
 * The callback refuses each picture, so `<img>` elements stay in the result.
 */
const convert = (content: string, tasks: EnexTask[] = []) =>
  enexContentToHtml(`<en-note>${content}</en-note>`, tasks, async () => false)

const done = (text: string) => `<li data-checked="true">${text}</li>`
const tasks = (...items: string[]) => `<ul class="task">${items.join('')}</ul>`
const box = (checked: boolean) => `<en-todo checked="${checked}"/>`

test.each([
  [
    '<div class="a>b"/><span/>text<br/><img src="a"/>',
    '<div class="a>b"></div><span></span>text<br><img src="a">',
  ],
  [
    `<div>${box(true)}a</div>\n<div><b>${box(false)}b</b></div><div>c</div>`,
    `${tasks(done('a'), '<li><b>b</b></li>')}\n<div>c</div>`,
  ],
  [
    `head<br/>${box(true)}a<br/>${box(false)}b &amp; ${box(true)}`,
    `<div>head</div>${tasks(done('a'), '<li>b &#x26; </li>', done(''))}`,
  ],
  [
    `<ul><li>${box(true)}a<ul><li>${box(false)}b</li></ul></li><li>c</li></ul>`,
    `${tasks(`<li data-checked="true">a${tasks('<li>b</li>')}</li>`)}<ul><li>c</li></ul>`,
  ],
  [
    '<ol style="--en-todo:true"><li style="--en-checked:true"><div>a</div></li><li>b</li></ol>',
    tasks(done('a'), '<li>b</li>'),
  ],
  [`<table><tr><td>${box(true)}a</td></tr></table>`, `<td>${tasks(done('a'))}</td>`],
  [
    '<div style="-en-codeblock:true;"><div>a:</div><div>  b</div></div>',
    '<pre><div>a:</div><div>  b</div></pre>',
  ],
  ['a<![CDATA[ < b]]><div/>', 'a &#x3C; b<div></div>'],
])('reads the note %s', async (content, html) => {
  // Looks for a part only, so a case can leave out the frame around it, such as the rest of a
  // table.
  expect(await convert(content)).toContain(html)
})

test('the tasks of a note take the place of the notice that stands for them', async () => {
  const task = (title: string, group: string, sortWeight: string, taskStatus = 'open') => ({
    ...{ title, taskGroupNoteLevelID: group, sortWeight, taskStatus },
  })
  // `b` is given before `a`, but the weights `A` and `B` turn them round. No notice names the
  // group `gone`, so its task lands at the end.
  const given = [task('b', 'g1', 'B'), task('a', 'g1', 'A', 'completed'), task('<c>', 'gone', '')]
  const notice = '<div style="--en-task-group:true; --en-id:g1;"><div>Not supported</div></div>'
  expect(await convert(`<p>x</p>${notice}<p>y</p>`, given)).toBe(
    `<p>x</p>${tasks(done('a'), '<li>b</li>')}<p>y</p>${tasks('<li>&#x3C;c></li>')}`,
  )
})

test.each(['<div>a</div>', `${box(true)}a`])('reads a note of 200,000 %s', async (piece) => {
  expect((await convert(piece.repeat(200_000))).match(/a(?=<)/g)?.length).toBe(200_000)
})

test('a text with more markup than the memory might hold stays as its source', async () => {
  const lines = 1_000_001
  const html = await convert('a<br>'.repeat(lines))
  // The escaped `<` shows that the tags were kept as words and not parsed.
  expect(html.match(/a&#x3C;br>/g)).toHaveLength(lines)
})

test('a long text stays whole, and leaves the host time for others', async () => {
  // The timer can fire only when the conversion gives way. One that ran in a single stretch would
  // leave the count at 0.
  let answers = 0
  const timer = setInterval(() => answers++, 1)
  // Each emoji is two UTF-16 units, so a cut between them would spoil the comparison.
  const text = '😀'.repeat(2_000_000)
  const isWhole = (await convert(text)) === text
  clearInterval(timer)
  expect(isWhole).toBe(true)
  expect(answers).toBeGreaterThan(1)
})
