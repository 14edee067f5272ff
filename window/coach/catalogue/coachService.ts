import { config } from '@window/services/config'
import type { HttpClient } from '@window/services/http'
import type {
  CoachCategoryPage,
  CoachHomePage,
  CoachListingPage,
  CoachProgram,
  CoachProgramSummary,
  CoachTemplate,
  CoachTemplateSummary,
} from './records'

const SERVED_KEYS: Record<string, string> = {
  shortDescription: 'description_short',
  bgColor: 'bg_color',
  hourOfDay: 'hour_of_day',
  relatedArticles: 'related_articles',
}

/** Reads the named fields of one file of the catalogue. Any failure gives no result. */
function reader<Result>(file: string, fields: (keyof Result & string)[]) {
  return async (client: HttpClient, id?: string): Promise<Result | undefined> => {
    const path = id === undefined ? file : `${file}/${encodeURIComponent(id)}`
    const body = await client
      .get<Record<string, unknown> | string | null>(`${config.coachBaseUrl}/v2/${path}.json`)
      .catch(() => null)
    if (!body || typeof body !== 'object') return undefined
    const pairs = fields.map((field) => [field, body[SERVED_KEYS[field] ?? field]])
    return Object.fromEntries(pairs.filter(([, value]) => value !== undefined)) as Result
  }
}

export const coachService = {
  fetchCoachHomePage: reader<CoachHomePage>('homepage', ['featured', 'latest']),
  fetchCoachProgramHomePage: reader<CoachListingPage<CoachProgramSummary>>('programs', [
    'featured',
    'categories',
  ]),
  fetchCoachProgramCategoryHomePage: reader<CoachCategoryPage>('programCategories', [
    'title',
    'description',
    'programs',
  ]),
  fetchCoachTemplateHomePage: reader<CoachListingPage<CoachTemplateSummary>>('templates', [
    'featured',
    'categories',
  ]),
  fetchCoachTemplateCategoryHomePage: reader<CoachCategoryPage>('templateCategories', [
    'title',
    'description',
    'templates',
  ]),
  fetchCoachProgram: reader<CoachProgram>('programs', [
    'name',
    'description',
    'shortDescription',
    'interval',
    'duration',
    'tier',
    'tag',
    'image',
    'bgColor',
    'image@2x',
    'image@3x',
    'url',
    'hourOfDay',
    'author',
    'relatedArticles',
  ]),
  fetchCoachTemplate: reader<CoachTemplate>('templates', [
    'name',
    'description',
    'shortDescription',
    'tag',
    'thumbnails',
    'url',
    'author',
    'relatedArticles',
  ]),
}
