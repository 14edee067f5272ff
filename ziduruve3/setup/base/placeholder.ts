/*
 * Keeps the placeholder's texts and style in the extension's storage and works out there, on
 * creation and after each transaction, whether the placeholder applies.
 */
import { Extension } from '@tiptap/core'

export interface PlaceholderButton {
  id: string
  text: string
  svg?: string
}

export type PlaceholderElement = string | PlaceholderButton

export interface PlaceholderStorage {
  style: '' | 'plain' | 'button'
  plain: { text: string }
  button: { elements: PlaceholderElement[]; suffix?: string }
  showPlaceholder: boolean
}

declare module '@tiptap/core' {
  interface Storage {
    placeholder: PlaceholderStorage
  }
}

const DEFAULT_TEXT = 'Start writing…'

/** Holds the placeholder and knows when the document is empty; the page draws it. */
export const placeholder = Extension.create<object, PlaceholderStorage>({
  name: 'placeholder',

  addStorage: () => ({
    style: '',
    plain: { text: DEFAULT_TEXT },
    button: { elements: [DEFAULT_TEXT] },
    showPlaceholder: false,
  }),

  onBeforeCreate() {
    const { editor, storage } = this
    // The smallest document the schema allows. The comparison covers node types and attributes, so
    // a lone empty block of another type than the schema's default does not count as empty.
    const empty = editor.schema.topNodeType.createAndFill()
    const measure = () => (storage.showPlaceholder = Boolean(empty?.eq(editor.state.doc)))
    editor.on('create', measure).on('transaction', measure)
  },
})
