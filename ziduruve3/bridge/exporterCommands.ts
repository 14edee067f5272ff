import { GenericCommands } from './generic'

type Resource = [data: string, width: number, height: number]

const NO_RESOURCE: Resource = ['', -1, -1]
const ANSWER_TIMEOUT_MS = 60_000
const DOCX_TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'

/** What every exporter needs of the page that embeds the frame. */
export class ExporterCommands extends GenericCommands {
  private readonly resPromises = new Map<string, (resource: Resource) => void>()

  /** The host's answer to `resFetcher`; `data` is a data address. */
  resFetched(requestId: string, data: string, width: number, height: number): void {
    this.resPromises.get(requestId)?.([data || '', width, height])
  }

  b64toBlob(base64: string): Blob {
    const bytes = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0))
    return new Blob([bytes], { type: DOCX_TYPE })
  }

  /** Never rejects: a host that is silent or out of reach has no such resource. */
  resFetcher(url: string, type: string): Promise<Resource> {
    const requestId = this.generateRandom()
    return new Promise((resolve) => {
      const answer = (resource: Resource) => {
        clearTimeout(timeout)
        this.resPromises.delete(requestId)
        resolve(resource)
      }
      const timeout = setTimeout(answer, ANSWER_TIMEOUT_MS, NO_RESOURCE)
      this.resPromises.set(requestId, answer)
      try {
        const fields = ['url', url, 'type', type, 'requestId', requestId] as const
        this.sendToClientStringStringString('resFetcher', ...fields)
      } catch {
        answer(NO_RESOURCE)
      }
    })
  }

  generateRandom(): string {
    return `${Math.floor(Math.random() * 1e9)}${Date.now()}`
  }
}
