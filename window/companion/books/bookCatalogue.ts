/*
 * Fetches the catalogue of books and checks it as a whole, bounding titles and authors on the way.
 */
import { boundedLine } from '@shared/journal/boundedLine'
import { z } from '@shared/zodWithoutEval'
import { callCatalogue } from '../core/functionsClient'

/**
 * Trimming comes before the later checks, so a title of blanks fails as empty.
 */
const text = z.string().trim()

export const bookSchema = z.object({
  id: text.regex(/^[a-z0-9-]{1,128}$/),
  title: text.min(1).transform(boundedLine),
  author: text.min(1).transform(boundedLine),
  cover: text.regex(/^https?:\/\//),
})

/**
 * Ids must be unique, because a choice is stored and looked up by id alone.
 */
const catalogueSchema = z.object({
  books: z
    .array(bookSchema)
    .min(1)
    .refine((books) => new Set(books.map(({ id }) => id)).size === books.length),
  maxSelectedBooks: z.int().min(1).max(10),
})

export type Book = z.infer<typeof bookSchema>

/** One invalid book fails the whole catalogue. */
export const fetchBookCatalogue = () => callCatalogue('/zuzo/_books', catalogueSchema)
