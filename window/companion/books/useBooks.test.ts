/*
 * Checks how a choice of books is fitted to the catalogue and saved, with the service replaced by
 * mocks. The catalogue and the unsent choices live in the module and outlast a test. Promises that
 * a test settles by hand hold a save under way, which makes the order of saves visible.
 */
import type { z } from '@shared/zodWithoutEval'
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { fetchBookCatalogue } from './bookCatalogue'
import { useBooks, type Books } from './useBooks'

const service = vi.hoisted(() => ({ getCatalogue: vi.fn(), postAsUser: vi.fn() }))
const errorNotice = vi.hoisted(() => vi.fn())
vi.mock('../core/functionsClient', () => ({
  // Parses with the real schema, so a bad catalogue is refused here as well.
  callCatalogue: async (_: string, schema: z.ZodType) => schema.parse(await service.getCatalogue()),
  callerFor: async (uid: string) => {
    // Stands for a change of account while a choice was waiting.
    if (uid !== user.uid) throw new Error('Another user')
    return service.postAsUser
  },
}))
vi.mock('../core/notices', () => ({ errorNotice }))
vi.mock('@window/services/i18n', () => ({ t: (key: string) => key }))

const book = (id: string) => ({ id, title: id, author: id, cover: 'https://covers.invalid' })
const catalogue = { books: ['a', 'b', 'c'].map(book), maxSelectedBooks: 2 }
const savedIds = () =>
  service.postAsUser.mock.calls.map(([, , { books }]) => books.map(({ id }: { id: string }) => id))

const user = { uid: '' }
let books: Books

beforeEach(() => {
  vi.resetAllMocks()
  service.getCatalogue.mockResolvedValue(catalogue)
  service.postAsUser.mockResolvedValue({})
  // Unsent choices are kept by user, so a new id keeps those of an earlier test out.
  user.uid = crypto.randomUUID()
  effectScope().run(() => (books = useBooks(user)))
})

test.each([
  { maxSelectedBooks: 2.5 },
  { maxSelectedBooks: 11 },
  { books: [] },
  { books: [book('a'), book('B')] },
  { books: [book('a'), book('a')] },
  { books: [{ ...book('a'), cover: 'file:///cover' }] },
])('refuses a catalogue with %j', async (change) => {
  service.getCatalogue.mockResolvedValue({ ...catalogue, ...change })
  await expect(fetchBookCatalogue()).rejects.toThrow()
})

test('saved books that came before the catalogue are fitted to it', async () => {
  books.applySavedBooks(['gone', 'c', 'a', 'b'].map(book))
  await books.loadBookCatalogue()
  // The unknown book is dropped, the saved order stays, and b falls beyond the maximum of two.
  expect(books.selection).toEqual(['c', 'a'])
})

test('saves run in turn, and one that fails is made good by the next', async () => {
  await books.loadBookCatalogue()
  let fail = () => {}
  service.postAsUser.mockReturnValueOnce(new Promise((_, reject) => (fail = reject)))
  // Not awaited one by one, so the later choices are made while the first save is under way. The
  // third, b, is refused because two are already chosen.
  const toggles = ['c', 'a', 'b'].map((id) => books.toggleBook({ id }))
  await vi.waitFor(() => expect(savedIds()).toEqual([['c']]))
  fail()
  await Promise.all(toggles)
  // Each save carries the whole choice, in the catalogue's order, so the second also makes up for
  // the lost c.
  expect(savedIds()).toEqual([['c'], ['a', 'c']])
  expect(errorNotice).not.toHaveBeenCalled()
})

test("a waiting choice outlasts the page, and does not land in the next user's account", async () => {
  await books.loadBookCatalogue()
  let answer = (_: object) => {}
  service.postAsUser.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  const toggled = ['a', 'b'].map((id) => books.toggleBook({ id }))
  await vi.waitFor(() => expect(savedIds()).toEqual([['a']]))
  const { uid } = user
  // The user changes before the first save is answered, so the waiting choice of a and b must not
  // be sent.
  user.uid = 'bob'
  answer({})
  await Promise.all(toggled)
  expect(savedIds()).toEqual([['a']])

  user.uid = uid
  effectScope().run(() => (books = useBooks(user)))
  books.applySavedBooks([book('a')])
  // The unsent choice wins over the older one that the service gives, and is then sent.
  expect(books.selection).toEqual(['a', 'b'])
  await vi.waitFor(() => expect(savedIds()).toEqual([['a'], ['a', 'b']]))
})
