/*
 * Turns the summaries of programs and templates into one shape, so that a list need not know which
 * kind it shows. Both kinds share cardOf and differ in their route, banner and colour.
 */
import type {
  CoachAuthor,
  CoachProgramSummary,
  CoachTemplateSummary,
  ProgramImages,
} from './records'

/** A program or a template as the lists show it. */
export interface Card {
  route: string
  banner?: string
  name: string
  description?: string
  tag?: string
  bgColor?: string
  author?: CoachAuthor
}

export function bannerOf(program: ProgramImages): string | undefined {
  // The largest picture wins, and an empty string is passed over like a missing one.
  return program['image@3x'] || program['image@2x'] || program.image
}

function cardOf(kind: string, summary: CoachProgramSummary | CoachTemplateSummary): Card {
  const { slug, name, description_short: description, tag, author } = summary
  // Encoding keeps a slug such as a/b in one segment, a%2Fb.
  return { route: `/coach/${kind}/${encodeURIComponent(slug)}`, name, description, tag, author }
}

export function programCard(program: CoachProgramSummary): Card {
  return { ...cardOf('programs', program), banner: bannerOf(program), bgColor: program.bg_color }
}

export function templateCard(template: CoachTemplateSummary): Card {
  return { ...cardOf('templates', template), banner: template.thumbnails?.[0] }
}
