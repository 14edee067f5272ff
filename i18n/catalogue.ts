import type english from './en'

/** English is the source: it defines the key tree that every translation follows. */
export type MessageCatalogue = typeof english

type Paths<Tree> = {
  [Key in keyof Tree & string]: Tree[Key] extends string ? Key : `${Key}.${Paths<Tree[Key]>}`
}[keyof Tree & string]

/** The dotted path of a text, such as `zuzo.totems.add`. */
export type MessageKey = Paths<MessageCatalogue>

/** The hints of the sentiment and activity pickers show in English in every locale. */
export type Translation = Omit<MessageCatalogue, 'editor'> & {
  editor: Omit<MessageCatalogue['editor'], 'selectSentiment' | 'selectActivity'>
}
