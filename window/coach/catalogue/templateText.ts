import { z } from '@shared/zodWithoutEval'
import { saveOfflineTemplate } from '@window/services/database'
import { callService, HttpClient } from '@window/services/remote/http'
import { coachService } from './coachService'

/** In milliseconds. A service that is silent would hold up whoever waits for the template. */
const timeout = 20_000

/** The entry that begins with a template comes back at each start until it is saved, and must not hold that up. */
const templateText = z.string().min(1).max(500_000)

/** A template's HTML, or nothing after a failure. A copy is kept for use without the network. */
export async function fetchTemplateText(slug: string): Promise<string | undefined> {
  const client = new HttpClient({ timeout })
  const template = await coachService.fetchCoachTemplate(client, slug)
  if (!template?.url) return undefined
  try {
    // JSON is an error's, and would replace the copy.
    const content = await callService(template.url, templateText, { client, method: 'GET' })
    const copy = { name: template.name, content, contentType: 'text/html', updatedAt: new Date() }
    await saveOfflineTemplate(copy).catch(console.error)
    return content
  } catch (error) {
    console.error('Unable to fetch the template:', error)
    return undefined
  }
}
