/*
 * Checks each catalogue found on disk against the English one: the same keys, the same
 * placeholders, and texts that come out of the real message compiler unchanged. Trees are
 * flattened to dotted keys first, so that nested catalogues can be compared as plain lists. Two
 * further tests cover the compiler's plain-text rule and the choice of a locale from the system's
 * languages.
 */
import { describe, expect, test } from 'vitest'
import { createI18n } from 'vue-i18n'
import { compileMessage } from './compileMessage'
import english from './en'
import { isLocaleCode, matchLocale } from './locales'

interface Tree {
  [key: string]: string | Tree
}

/**
 * `{ editor: { placeholder: 'x' } }` becomes `[['editor.placeholder', 'x']]`; the prefix carries
 * the path down through the recursion.
 */
function flatten(tree: Tree, prefix = ''): [key: string, text: string][] {
  return Object.entries(tree).flatMap(([key, value]) =>
    typeof value === 'string' ? [[prefix + key, value]] : flatten(value, `${prefix}${key}.`),
  )
}

function translatorOf(tree: Tree) {
  const messages = { any: tree }
  return createI18n({ legacy: false, locale: 'any', messageCompiler: compileMessage, messages })
    .global.t
}

/**
 * Sorted, because a translation may put its placeholders in another order. Repeated ones stay, so
 * their number has to match too.
 */
const placeholders = (text = '') => [...text.matchAll(/\{(\w+)\}/g)].map(([, name]) => name).sort()

const englishTexts = new Map(flatten(english))
const englishOnly = ['editor.selectSentiment', 'editor.selectActivity']
const catalogues = Object.entries(
  import.meta.glob<Tree>('./*/index.ts', { eager: true, import: 'default' }),
).map(([path, tree]) => ({ code: path.split('/')[1], tree, texts: new Map(flatten(tree)) }))

describe.each(catalogues)('the catalogue $code', ({ code, tree, texts }) => {
  test('belongs to a locale and has the English keys', () => {
    const keys = [...englishTexts.keys()].filter(
      (key) => code === 'en' || !englishOnly.includes(key),
    )
    expect(isLocaleCode(code)).toBe(true)
    expect([...texts.keys()].sort()).toEqual(keys.sort())
  })

  test('renders every text as it stands, with the English placeholders filled', () => {
    const translate = translatorOf(tree)
    for (const [key, text] of texts) {
      const names = placeholders(englishTexts.get(key))
      const values = Object.fromEntries(names.map((name) => [name, `<${name}>`]))
      // Soft expectations let the loop go on, so one run reports every faulty key.
      expect.soft(placeholders(text), key).toEqual(names)
      // A text must be a single line that is not blank; leading spaces are allowed.
      expect.soft(text, key).toMatch(/^ *\S.*$/)
      // "Hi {name}" has to render as "Hi <name>".
      expect.soft(translate(key, values), key).toBe(text.replace(/\{(\w+)\}/g, '<$1>'))
    }
  })

  test("keeps the brackets that mark the editor's template button", () => {
    expect(texts.get('editor.placeholder')).toContain('[{template}]')
  })
})

test('signs that other message formats reserve are plain text', () => {
  const translate = translatorOf({ named: "me@home | '{name}' @:named", listed: '{1} of {0}' })
  // The value looks like a placeholder and a replacement pattern itself, which shows that
  // filled-in values are not read again.
  expect(translate('named', { name: '{count} | $&' })).toBe("me@home | '{count} | $&' @:named")
  expect(translate('listed', [9, 2])).toBe('2 of 9')
})

test.each([
  [['nl-NL', 'de-AT', 'en'], 'de'],
  [['zh-TW'], 'zh-Hant'],
  [['zh'], 'zh-Hans'],
  [['pt-BR'], 'pt-BR'],
  [['pt-PT'], 'pt'],
  [['nl'], undefined],
  [['en-US@posix', 'c', 'sv'], 'sv'],
])('the system languages %j give %s', (preferred, code) => {
  // The first language with a match wins: "nl-NL" has none, so "de-AT" gives "de" although "en"
  // follows.
  expect(matchLocale(preferred)).toBe(code)
})
