/*
 * Switches and detects locales against a plain object that serves as `document`. The `i18n` module
 * keeps its locale and loaded catalogues from test to test, so each test starts with a switch back
 * to English.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createSSRApp, h } from 'vue'
import { I18nT } from 'vue-i18n'
import { renderToString } from 'vue/server-renderer'
import {
  currentLocale,
  detectLocale,
  i18n,
  isMessageKey,
  isRightToLeft,
  readLocaleCookie,
  switchLocale,
  t,
} from './i18n'

/**
 * Unlike a browser, this object keeps just the last string assigned to `cookie`, attributes
 * included. The switch before each test therefore also replaces the cookie of the previous one.
 */
const page = { cookie: '', documentElement: { lang: '' } }

beforeEach(async () => {
  vi.stubGlobal('document', page)
  await switchLocale('en')
})

test('a switch brings the kit strings, the direction and the cookie; English fills gaps', async () => {
  await switchLocale('he')
  expect(i18n.global.t('$vuetify.close')).toBe('סגור')
  expect(isRightToLeft.value).toBe(true)
  expect(readLocaleCookie()).toBe('he')
  expect(t('editor.selectActivity')).toBe('Tap to select an activity.')
})

test('the last switch wins over a slower one, and an unknown code changes nothing', async () => {
  // Swedish has to load first, and by then English is the last one asked for. The unknown `xx`
  // returns before it can count as a request.
  await Promise.all([switchLocale('sv'), switchLocale('en'), switchLocale('xx')])
  expect(currentLocale.value).toBe('en')
})

test.each([
  ['other=1; i18n_redirected=ja', 'ja'],
  ['i18n_redirected=xx', 'en'],
  ['', 'fr'],
])('with the cookies %j a French system starts in %s', async (cookie, code) => {
  vi.stubGlobal('navigator', { languages: ['fr-CA'] })
  page.cookie = cookie
  await detectLocale()
  expect(currentLocale.value).toBe(code)
  expect(page.cookie).toContain(`i18n_redirected=${code};`)
})

test('only the path of a text is a message key', () => {
  expect(['timeline.1YearAgo', 'timeline', 'ENOENT'].map(isMessageKey)).toEqual([
    true,
    false,
    false,
  ])
})

test('a placeholder can be filled with an element', async () => {
  const props = { keypath: 'profile.goToWebSettings', scope: 'global', tag: 'p' } as const
  const app = createSSRApp(() => h(I18nT, props, { url: () => [h('a', 'the web')] })).use(i18n)
  // The server renderer marks fragments with comments such as `<!--[-->`, which are no part of the
  // text.
  const html = (await renderToString(app)).replace(/<!--.-->/g, '')
  expect(html).toBe('<p>For more configurations, go to <a>the web</a>.</p>')
})
