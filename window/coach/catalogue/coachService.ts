/*
 * Builds the functions that fetch the catalogue's JSON files. Each ties a file name to a schema
 * and takes the client and, for a single record or category, an id. A failed call comes back as
 * undefined, so callers test the result instead of catching.
 */
import { z } from '@shared/zodWithoutEval'
import { config } from '@window/services/config'
import { callService, type HttpClient } from '@window/services/remote/http'
import * as records from './records'

const DETAIL_KEYS = new Map([
  ['description_short', 'shortDescription'],
  ['bg_color', 'bgColor'],
  ['hour_of_day', 'hourOfDay'],
  ['related_articles', 'relatedArticles'],
])

function withDetailKeys(body: unknown): unknown {
  // What is no object goes on unchanged, for the schema to refuse.
  if (!body || typeof body !== 'object') return body
  const fields = Object.entries(body).map(([key, value]) => [DETAIL_KEYS.get(key) ?? key, value])
  return Object.fromEntries(fields)
}

const TIMEOUT_MS = 20_000

/** Reads one file of the catalogue. Any failure gives no result. */
function reader<Result>(file: string, schema: z.ZodType<Result>) {
  return async (client: HttpClient, id?: string): Promise<Result | undefined> => {
    // Without an id, programs leads to v2/programs.json; with the id calm, to
    // v2/programs/calm.json.
    const path = id === undefined ? file : `${file}/${encodeURIComponent(id)}`
    const address = `${config.coachBaseUrl}/v2/${path}.json`
    const call = { client, method: 'GET', timeout: TIMEOUT_MS } as const
    return callService(address, schema, call).catch(() => undefined)
  }
}

/**
 * The renaming has to come before the check: the schema drops keys that it does not know, so
 * description_short would be lost.
 */
const detailReader = <Result>(file: string, schema: z.ZodType<Result>) =>
  reader(file, z.preprocess(withDetailKeys, schema))

export const coachService = {
  fetchCoachHomePage: reader('homepage', records.homePage),
  fetchCoachProgramHomePage: reader('programs', records.listingPage(records.programSummary)),
  fetchCoachProgramCategoryHomePage: reader('programCategories', records.categoryPage),
  fetchCoachTemplateHomePage: reader('templates', records.listingPage(records.templateSummary)),
  fetchCoachTemplateCategoryHomePage: reader('templateCategories', records.categoryPage),
  fetchCoachProgram: detailReader('programs', records.program),
  fetchCoachTemplate: detailReader('templates', records.template),
}
