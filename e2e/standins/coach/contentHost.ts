/*
 * Turns the catalogue into JSON records and files, each with its own route below one prefix. The
 * constructor works in order of dependence: authors first, then the programs and templates that
 * hold them, then the listings and the home page that hold those. Records are passed on by
 * reference and not copied, so one object can appear in several responses.
 */
import { zipOf } from '@host/files/testing/zips'
import { bytesResponse } from '../frame/exchange'
import type { StandInServer } from '../frame/server'
import {
  ARTICLES,
  AUTHORS,
  PROGRAM_CATEGORIES,
  PROGRAMS,
  TEMPLATE_CATEGORIES,
  TEMPLATES,
  type AuthorId,
  type Program,
  type Template,
} from './catalogue'
import { portrait, programPicture, templatePicture } from './pictures'

export const COACH_PREFIX = '/coach-content'

/**
 * What listings and the home page read from a record. The full records are passed in, so their
 * other fields are served as well.
 */
type Summary = { slug: string; name: string; description_short: string }

/** The coach's static files. A test may change the records before the application reads them. */
export class CoachContentHost {
  /**
   * Initialised before the constructor body runs, so it is ready when `recordOf` puts this same
   * array into each record. A change to it therefore shows in all of them.
   */
  readonly articles = structuredClone(ARTICLES)
  private readonly authors
  private readonly programs
  private readonly templates

  constructor(private readonly server: StandInServer) {
    // Must be filled before any program or template is built, or `recordOf` would find no author.
    this.authors = new Map(
      Object.keys(AUTHORS).map((id) => [id, this.publishAuthor(id as AuthorId)]),
    )
    this.programs = Object.entries(PROGRAMS).map((entry) => this.publishProgram(...entry))
    this.templates = Object.entries(TEMPLATES).map((entry) => this.publishTemplate(...entry))
    this.publishListing('program', this.programs, PROGRAM_CATEGORIES)
    this.publishListing('template', this.templates, TEMPLATE_CATEGORIES)
    this.publishHomePage()
  }

  /** Serves a file, in place of any other at that path, and gives its address. */
  publish(path: string, contentType: string, make: () => Buffer | Promise<Buffer>): string {
    // `make` runs on each request, so a picture is drawn only when it is fetched.
    this.server.route('GET', COACH_PREFIX + path, async () =>
      bytesResponse(await make(), contentType),
    )
    // Read at once and stored in the records, so the server's origin has to be settled before this
    // class is constructed.
    return this.server.origin + COACH_PREFIX + path
  }

  private publishRecord<Body>(name: string, body: Body): Body {
    this.server.route('GET', `${COACH_PREFIX}/v2/${name}.json`, () => body)
    // The same object that the route serves, so later listings can embed it.
    return body
  }

  private publishAuthor(id: AuthorId) {
    const { look, ...author } = AUTHORS[id]
    return {
      ...author,
      image: look && this.publish(`/${id}.jpg`, 'image/jpeg', () => portrait(look)),
    }
  }

  private recordOf(slug: string, { name, summary, description, tag, author }: Program | Template) {
    const texts = { slug, name, description_short: summary, description, tag }
    // The author is the very object held in the map, which the home page relies on when it
    // compares by identity.
    return { ...texts, author: this.authors.get(author), related_articles: this.articles }
  }

  private publishProgram(slug: string, program: Program) {
    const picture = () => programPicture(program.scene)
    // One line per day, such as `A stranger:::Whose work made today easier, though you never
    // met?`.
    const lines = program.days.map((day) => `${day.join(':::')}\n`).join('')
    const archive = async () => zipOf({ [slug]: lines, 'cover.jpg': await picture() })
    return this.publishRecord(`programs/${slug}`, {
      ...this.recordOf(slug, program),
      interval: 1,
      duration: program.days.length,
      bg_color: program.color,
      image: this.publish(`/${slug}.jpg`, 'image/jpeg', picture),
      url: this.publish(`/${slug}.zip`, 'application/zip', archive),
    })
  }

  private publishTemplate(slug: string, template: Template) {
    const html = template.questions.map((question) => `<h2>${question}</h2><p></p>`).join('')
    return this.publishRecord(`templates/${slug}`, {
      ...this.recordOf(slug, template),
      thumbnails: [this.publish(`/${slug}.jpg`, 'image/jpeg', () => templatePicture(template))],
      url: this.publish(`/${slug}.html`, 'text/html', () => Buffer.from(html)),
    })
  }

  private publishListing(kind: string, items: Summary[], categories: typeof PROGRAM_CATEGORIES) {
    this.publishRecord(`${kind}s`, { featured: { value: items[0] }, categories })
    for (const { id, slugs, ...texts } of categories) {
      // Members keep the order of `items`, not of `slugs`: 'calm' names 'lights-out' first, yet
      // its list starts with 'quiet-mornings'.
      const members = items.filter(({ slug }) => slugs.includes(slug))
      this.publishRecord(`${kind}Categories/${id}`, { ...texts, [`${kind}s`]: members })
    }
  }

  private publishHomePage(): void {
    const { programs, templates } = this
    // Both parameters are optional so that an empty catalogue gives an empty feature instead of an
    // exception.
    const feature = (value?: Summary, banner?: string) => ({
      value,
      banner,
      title: value?.name,
      description: value?.description_short,
    })
    // Gives each coach the programs that hold its record, for 'maren' the two 'quiet-mornings' and
    // 'small-thanks'.
    const coaches = [...this.authors.values()].map((coach) => ({
      ...coach,
      programs: programs.filter(({ author }) => author === coach),
    }))
    this.publishRecord('homepage', {
      featured: {
        program: feature(programs[0], programs[0]?.image),
        template: feature(templates[0], templates[0]?.thumbnails[0]),
        coaches,
      },
      latest: { programs, templates },
    })
  }
}
