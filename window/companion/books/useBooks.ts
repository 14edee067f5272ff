import { t } from '@window/services/i18n'
import { notRefused } from '@window/services/remote/replySchemas'
import { computed, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import { fieldsOf, listOf, textOf } from '../core/checks'
import { callAsUser } from '../core/functionsClient'
import { errorNotice } from '../core/notices'
import { fetchBookCatalogue, type Book } from './bookCatalogue'

// These two outlast the page.
const catalogue = shallowRef<Book[]>([])
const maximum = ref(0)

/** The books that shape the companion's prompts. Every change of the choice is saved at once. */
export function useBooks(user: { uid: string }) {
  /** May be known before the catalogue is. */
  const chosenIds = shallowRef<string[]>([])
  let saves = Promise.resolve()
  let isPageThere = true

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

  function applySavedBooks(books: unknown) {
    chosenIds.value = [...new Set(listOf(books).flatMap((book) => textOf(fieldsOf(book).id) ?? []))]
  }

  /** One after another, so that the last to reach the service carries the last choice. */
  function saveBooks(ids: string[]): Promise<void> {
    const { uid } = user
    const books = catalogue.value
      .filter(({ id }) => ids.includes(id))
      .map(({ id, title, author }) => ({ id, title, author }))
    saves = saves.then(async () => {
      // The call carries the token of whoever is signed in by now.
      if (!uid || user.uid !== uid) return
      await callAsUser('/zoroz/zedazev/books', notRefused, { body: { books } }).catch(() => {
        if (isPageThere && user.uid === uid) errorNotice(t('zuzo.errors.preferencesSaveFailed'))
      })
    })
    return saves
  }

  async function toggleBook({ id }: Pick<Book, 'id'>) {
    const others = selection.value.filter((chosen) => chosen !== id)
    const wasChosen = others.length < selection.value.length
    if (!wasChosen && isFull.value) return
    chosenIds.value = wasChosen ? others : [...others, id]
    await saveBooks(chosenIds.value)
  }

  onScopeDispose(() => (isPageThere = false))

  return reactive({
    catalogue,
    maximum,
    loaded: computed(() => catalogue.value.length > 0),
    selection,
    isFull,
    loadBookCatalogue,
    applySavedBooks,
    toggleBook,
  })
}

export type Books = ReturnType<typeof useBooks>
