// Lists keep the keys that the content host serves; only the two detail records are rebuilt.
import { z } from '@shared/zodWithoutEval'
import {
  line,
  number,
  optional,
  passage,
  picture,
  shortList,
  text,
} from '@window/services/remote/replySchemas'

const author = z.object({
  name: optional(line),
  image: optional(picture),
  description: optional(passage),
  link: optional(text),
})

/**
 * Plain fields rather than a schema, so that they can be spread into a program's summary and its
 * detail, and can give ProgramImages its keys.
 */
const images = {
  image: optional(picture),
  'image@2x': optional(picture),
  'image@3x': optional(picture),
}

/**
 * Only the slug and the name are required, as a card needs them for its route and its label.
 */
const summary = {
  slug: text,
  name: line,
  description_short: optional(line),
  tag: optional(line),
  author: optional(author),
}

/**
 * The key stays bg_color here, because no renaming runs before the schemas of lists.
 */
export const programSummary = z.object({ ...summary, ...images, bg_color: optional(text) })
export const templateSummary = z.object({ ...summary, thumbnails: optional(shortList(picture)) })

const featuredEntry = <Value>(value: z.ZodType<Value>) =>
  z.object({
    value: optional(value),
    banner: optional(picture),
    title: optional(line),
    description: optional(passage),
  })

const profile = author.extend({ programs: optional(shortList(programSummary)) })

/**
 * Each section is optional, so a page that lacks one still gives the others.
 */
export const homePage = z.object({
  featured: optional(
    z.object({
      program: optional(featuredEntry(programSummary)),
      template: optional(featuredEntry(templateSummary)),
      coaches: optional(shortList(profile)),
    }),
  ),
  latest: optional(
    z.object({
      programs: optional(shortList(programSummary)),
      templates: optional(shortList(templateSummary)),
    }),
  ),
})

/**
 * The id is required, since a category's page is fetched by it. A missing title becomes empty and
 * does not cost the category.
 */
const category = z.object({ id: text, title: line.catch(''), description: optional(passage) })

export const listingPage = <Value>(value: z.ZodType<Value>) =>
  z.object({
    featured: optional(z.object({ value: optional(value) })),
    categories: optional(shortList(category)),
  })

/**
 * Serves the categories of programs and of templates alike, so a caller has to expect that the
 * list it wants is absent.
 */
export const categoryPage = z.object({
  title: optional(line),
  description: optional(passage),
  programs: optional(shortList(programSummary)),
  templates: optional(shortList(templateSummary)),
})

const article = z.object({ type: optional(text), title: line, link: optional(text) })

/**
 * These names exist only after withDetailKeys in coachService has run. Without it the served
 * description_short would vanish without an error, since shortDescription is optional.
 */
const detail = {
  name: line,
  description: optional(passage),
  shortDescription: optional(line),
  tag: optional(line),
  /** A program's archive, or a template's text. */
  url: optional(text),
  author: optional(author),
  relatedArticles: optional(shortList(article)),
}

export const program = z.object({
  ...detail,
  ...images,
  /** Days between two prompts; only a label. */
  interval: optional(number),
  /** In days. */
  duration: optional(number),
  tier: optional(number),
  bgColor: optional(text),
  hourOfDay: optional(number),
})

export const template = z.object({ ...detail, thumbnails: optional(shortList(picture)) })

export type CoachAuthor = z.infer<typeof author>
export type CoachProgramSummary = z.infer<typeof programSummary>
export type CoachTemplateSummary = z.infer<typeof templateSummary>
export type CoachProfile = z.infer<typeof profile>
export type CoachCategory = z.infer<typeof category>
export type CoachProgram = z.infer<typeof program>
export type CoachTemplate = z.infer<typeof template>
/**
 * Only the fields that both kinds share can be read without narrowing: duration belongs to
 * programs, thumbnails to templates.
 */
export type CoachDetail = CoachProgram | CoachTemplate
/**
 * A program's summary fits this type too, as it spreads the same image fields.
 */
export type ProgramImages = Pick<CoachProgram, keyof typeof images>
