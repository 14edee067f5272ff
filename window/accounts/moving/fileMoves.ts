import { bridge } from '@window/services/host/bridge'

export interface Place {
  /** The media table and the journal. */
  prefixes: string[]
  name: string
  /** One of the sizes that were fetched from the server to be shown. */
  isVariant?: boolean
}

function copy(tree: string, from: Place, to: Place): Promise<boolean> {
  const request = {
    baseFolder: 'userData',
    prefixesFrom: [tree, ...from.prefixes],
    prefixesTo: ['incomingFiles', ...to.prefixes],
    nameFrom: from.name,
    nameTo: to.name,
  }
  return bridge.invoke('renderer->main:copyPersistedFile', JSON.stringify(request))
}

/** Wherever the file lies, it goes among the incoming ones: the sync uploads only from there. */
export async function copyIntoIncoming(from: Place, to: Place): Promise<boolean> {
  if (from.isVariant) return copy('thumbnailFiles', from, to)
  return (await copy('incomingFiles', from, to)) || copy('files', from, to)
}
