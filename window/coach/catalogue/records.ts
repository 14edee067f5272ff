// Lists keep the keys that the content host serves; only the two detail records are rebuilt.

export interface CoachAuthor {
  name?: string
  image?: string
  description?: string
  link?: string
}

export interface CoachArticle {
  type?: string
  title: string
  link?: string
}

export interface ProgramImages {
  image?: string
  'image@2x'?: string
  'image@3x'?: string
}

interface Summary {
  slug: string
  name: string
  description_short?: string
  tag?: string
  author?: CoachAuthor
}

export interface CoachProgramSummary extends Summary, ProgramImages {
  bg_color?: string
}

export interface CoachTemplateSummary extends Summary {
  thumbnails?: string[]
}

export interface CoachFeaturedEntry<Value> {
  value?: Value
  banner?: string
  title?: string
  description?: string
}

export interface CoachProfile extends CoachAuthor {
  programs?: CoachProgramSummary[]
}

export interface CoachHomePage {
  featured?: {
    program?: CoachFeaturedEntry<CoachProgramSummary>
    template?: CoachFeaturedEntry<CoachTemplateSummary>
    coaches?: CoachProfile[]
  }
  latest?: { programs?: CoachProgramSummary[]; templates?: CoachTemplateSummary[] }
}

export interface CoachCategory {
  id: string
  title: string
  description?: string
}

export interface CoachListingPage<Value> {
  featured?: { value?: Value }
  categories?: CoachCategory[]
}

export interface CoachCategoryPage {
  title?: string
  description?: string
  programs?: CoachProgramSummary[]
  templates?: CoachTemplateSummary[]
}

export interface CoachDetail {
  name: string
  description?: string
  shortDescription?: string
  tag?: string
  /** A program's archive, or a template's text. */
  url?: string
  author?: CoachAuthor
  relatedArticles?: CoachArticle[]
}

export interface CoachProgram extends CoachDetail, ProgramImages {
  /** Days between two prompts; only a label. */
  interval?: number
  /** In days. */
  duration?: number
  tier?: number
  bgColor?: string
  hourOfDay?: number
}

export interface CoachTemplate extends CoachDetail {
  thumbnails?: string[]
}
