// How replies are read. Peers differ: numbers come as texts and the other way round, null stands for
// an absent field, and fields that are unknown here are passed over.
import { isQuicklyDrawn } from '@shared/html/pictureData'
import { boundedLine, boundedText } from '@shared/journal/boundedLine'
import { z } from '@shared/zodWithoutEval'

export const text = z.union([z.string(), z.number().transform(String)])

/** A name, a heading or a label. */
export const line = text.transform(boundedLine)

/** A description, which is drawn in full. */
export const passage = text.transform((words) => boundedText(words, 10_000))

/** The address of a picture that the window shows. */
export const picture = text.refine(isQuicklyDrawn)

export const number = z.union([
  z.number(),
  z.string().regex(/\d/).transform(Number).pipe(z.number()),
])

export const flag = z.union([z.boolean(), z.number().transform(Boolean)])

/** A field that may be absent, but must be readable when it is there. */
export const readable = <Value>(schema: z.ZodType<Value>) =>
  schema.nullish().transform((value) => value ?? undefined)

/** A field that does without its value when it cannot be read. */
export const optional = <Value>(schema: z.ZodType<Value>) => readable(schema).catch(undefined)

/** More than any page of a journal. Those that cannot be read take the longest, and are the shortest. */
const MOST_RECORDS = 100_000

/** A record that cannot be read costs only itself. What is no list at all fails, as does one without end. */
export const listOf = <Item>(schema: z.ZodType<Item>) =>
  z
    .array(z.unknown())
    .max(MOST_RECORDS)
    .transform((items) =>
      items.flatMap((item) => {
        const { success, data } = schema.safeParse(item)
        return success ? [data] : []
      }),
    )

/** More than anybody reads through. Each takes the window a millisecond or more to draw. */
const MOST_DRAWN = 500

/** A list that is drawn in full. */
export const shortList = <Item>(schema: z.ZodType<Item>) =>
  listOf(schema).transform((items) => items.slice(0, MOST_DRAWN))

/** Some replies name no status. One is a refusal if it names another than "ok", or an error. */
const answered = {
  status: z.literal('ok').nullish(),
  error: z
    .unknown()
    .refine((reason) => !reason)
    .optional(),
}

export const replyWith = <Shape extends z.ZodRawShape>(shape: Shape) =>
  z.looseObject({ ...answered, ...shape })

/** For a reply that is checked field by field afterwards. */
export const anyRecord = z.record(z.string(), z.unknown())

/** The reply's `data`. */
export const replyData = <Data>(schema: z.ZodType<Data>) =>
  z.object({ ...answered, data: schema }).transform(({ data }) => data)

/**
 * The reply to a change, with its `data` if they can be read. Only an "ok", or data where no status
 * is named, tell that the change was made.
 */
export const confirmation = <Data>(schema: z.ZodType<Data>) =>
  z
    .object({ ...answered, data: z.unknown().optional() })
    .refine(({ status, data }) => status === 'ok' || !!data)
    .transform(({ data }) => schema.safeParse(data).data)

export const confirmed = confirmation(z.unknown())

/** For a call whose reply holds nothing: whatever is neither a refusal nor another site's page. */
export const notRefused = z.union([z.literal(''), z.null(), z.object(answered)])
