import { saveOfflineTemplate } from '@window/services/database'
import { HttpClient } from '@window/services/http'
import { coachService } from './coachService'

/** A template's HTML, or nothing after a failure. A copy is kept for use without the network. */
export async function fetchTemplateText(slug: string): Promise<string | undefined> {
  const client = new HttpClient()
  const template = await coachService.fetchCoachTemplate(client, slug)
  if (!template?.url) return undefined
  try {
    const content = await client.get<string>(template.url, { responseType: 'text' })
    const copy = { name: template.name, content, contentType: 'text/html', updatedAt: new Date() }
    await saveOfflineTemplate(copy).catch(console.error)
    return content
  } catch (error) {
    console.error('Unable to fetch the template:', error)
    return undefined
  }
}
