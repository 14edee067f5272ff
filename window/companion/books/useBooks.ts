import { z } from '@shared/zodWithoutEval'
import { notRefused } from '@window/services/remote/replySchemas'
import { computed, reactive, ref, shallowRef } from 'vue'
import { fieldsOf, listOf, textOf } from '../core/checks'
import { callerFor } from '../core/functionsClient'
import { createUnsentChanges } from '../core/unsentChanges'
import { useUnsentChanges } from '../core/useUnsentChanges'
import { bookSchema, fetchBookCatalogue, type Book } from './bookCatalogue'

// These two outlast the page.
const catalogue = shallowRef<Book[]>([])
const maximum = ref(0)

export const unsentChoices = createUnsentChanges({
  key: 'books',
  schema: z.array(bookSchema.omit({ cover: true })),
  merge: (_, later) => later,
  async send(uid, books) {
    const call = await callerFor(uid)
    return call('/zoroz/zedazev/books', notRefused, { books })
  },
})

/** The books that shape the companion's prompts. Every change of the choice is saved at once. */
export function useBooks(user: { uid: string }) {
  /** May be known before the catalogue is. */
  const chosenIds = shallowRef<string[]>([])
  const { send, save } = useUnsentChanges(unsentChoices, user)
  /** What was on its way when the service was asked, whose answer may lack it. */
  let sentMeanwhile: unknown

  const selection = computed(() =>
    chosenIds.value
      .filter((id) => catalogue.value.some((book) => book.id === id))
      .slice(0, maximum.value),
  )
  const isFull = computed(() => selection.value.length >= maximum.value)

  /** A failure shows nothing: the next opening of the picker tries again. */
  async function loadBookCatalogue() {
    const loaded = await fetchBookCatalogue().catch(() => undefined)
    if (!loaded) return
    catalogue.value = loaded.books
    maximum.value = loaded.maxSelectedBooks
  }

  function show(books: unknown) {
    chosenIds.value = [...new Set(listOf(books).flatMap((book) => textOf(fieldsOf(book).id) ?? []))]
  }

  function startAfresh() {
    sentMeanwhile = unsentChoices.of(user.uid)
    show(sentMeanwhile)
  }

  function applySavedBooks(books: unknown) {
    show(unsentChoices.of(user.uid) ?? sentMeanwhile ?? books)
    void send()
  }

  async function saveBooks(ids: string[]): Promise<void> {
    if (!user.uid) return
    const books = catalogue.value
      .filter(({ id }) => ids.includes(id))
      .map(({ id, title, author }) => ({ id, title, author }))
    await save(books)
  }

  async function toggleBook({ id }: Pick<Book, 'id'>) {
    const others = selection.value.filter((chosen) => chosen !== id)
    const wasChosen = others.length < selection.value.length
    if (!wasChosen && isFull.value) return
    chosenIds.value = wasChosen ? others : [...others, id]
    await saveBooks(chosenIds.value)
  }

  return reactive({
    catalogue,
    maximum,
    loaded: computed(() => catalogue.value.length > 0),
    selection,
    isFull,
    loadBookCatalogue,
    startAfresh,
    applySavedBooks,
    toggleBook,
  })
}

export type Books = ReturnType<typeof useBooks>
