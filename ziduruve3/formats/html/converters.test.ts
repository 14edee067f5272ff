import { expect, test } from 'vitest'
import { convert as store } from './editorHtmlToHtml'
import { convert as present } from './htmlToEditorHtml'

const task = (done: boolean, content: string) =>
  `<li data-checked="${done}" data-type="taskItem"><label><input type="checkbox"><span></span></label><div>${content}</div></li>`
const tasks = (items: string) => `<ul data-type="taskList">${items}</ul>`

test.each([
  ['<p dir="auto"></p>', ''],
  ['<hr><p></p><p></p>', '<hr><p></p>'],
  ['<ul><li><p>a</p><ol><li><p></p></li></ol></li></ul>', '<ul><li>a<ol><li></li></ol></li></ul>'],
  ['<ul><li><p></p><hr></li></ul>', '<ul><li><hr></li></ul>'],
  [
    tasks(task(true, '<p>a</p>') + task(false, '<p>b</p><p>c</p><hr><ol></ol>')),
    '<ul class="task"><li data-checked="true">a</li><li>b<p>c</p><hr><ol></ol></li></ul>',
  ],
  ['<div class="pageBreak">x</div>', '<div style="page-break-after: always;"></div>'],
  [
    '<mark data-color="red" style="background-color: red; color: unset;">a</mark><mark>b</mark>',
    '<span style="background-color: red;">a</span><span>b</span>',
  ],
])('stores %s', async (editor, stored) => {
  expect((await store(editor)).value).toBe(stored)
})

test.each([
  [
    'print',
    '<ul class="a task"><li data-checked="true">a<ol></ol><p>b</p><ul></ul></li></ul>',
    '<ul class="a" data-type="taskList"><li data-checked="true" data-type="taskItem">' +
      '<label><input type="checkbox" checked></label><div><p>a</p><ol></ol><p>b</p><ul></ul></div></li></ul>',
  ],
  ['edit', '<ul><li><hr></li></ul>', '<ul><li><p></p><hr></li></ul>'],
  [
    'edit',
    '<div class="a" style="page-break-after:always">x</div>',
    '<div class="pageBreak"></div>',
  ],
  [
    'edit',
    '<span style="color: red; background-color: blue">a</span>',
    '<span style="color: red;"><mark style="color: red; background-color: blue">a</mark></span>',
  ],
  [
    'view',
    '<span style="background-color: blue">a</span>',
    '<span style="background-color: blue">a</span>',
  ],
  ['edit', '<a href="b">a</a><a href=" Java\tScript:x">b</a>', '<a href="b">a</a><a>b</a>'],
  ['view', '<a>a</a>', '<a target="_blank" rel="noopener noreferrer nofollow">a</a>'],
  ['view', '<table></table>', '<div class="tableWrapper"><table></table></div>'],
  ['view', '<pre meta="m">a</pre>', '<pre meta="m" data-meta="m">a</pre>'],
  ['edit', '<script src="a">b</script>', '<noscript></noscript>'],
  [
    'view',
    '<span data-type="citation" name="@a" wrapped="true"></span>',
    '<span data-type="citation" name="@a" wrapped="true">(@a)</span>',
  ],
] as const)('presents in mode %s: %s', async (mode, stored, presented) => {
  expect((await present(stored, mode)).value).toBe(presented)
})

test('lists every heading under an id of its own', async () => {
  const { value, metadata } = await present(
    '<h1 id="a">A<b>b</b></h1><ul><li><h6></h6></ul>',
    'view',
  )
  expect(metadata.tocs).toMatchObject([
    { level: 1, text: 'Ab' },
    { level: 6, text: '' },
  ])
  const ids = [...value.matchAll(/id="(\w+)"/g)].map((match) => match[1])
  expect([...new Set(ids)]).toEqual(metadata.tocs.map(({ id }) => id))
})
