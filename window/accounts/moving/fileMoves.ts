import { bridge } from '@window/services/host/bridge'

export interface Place {
  /** The media table and the journal. */
  prefixes: string[]
  name: string
}

type Verb = 'movePersistedFile' | 'copyPersistedFile'

function transfer(verb: Verb, tree: string, from: Place, to: Place): Promise<boolean> {
  const request = {
    baseFolder: 'userData',
    prefixesFrom: [tree, ...from.prefixes],
    prefixesTo: ['incomingFiles', ...to.prefixes],
    nameFrom: from.name,
    nameTo: to.name,
  }
  return bridge.invoke(`renderer->main:${verb}`, JSON.stringify(request))
}

/** Wherever the file lies, it goes among the incoming ones: the sync uploads only from there. */
async function transferFromAnyTree(verb: Verb, from: Place, to: Place): Promise<boolean> {
  return (await transfer(verb, 'incomingFiles', from, to)) || transfer(verb, 'files', from, to)
}

export const moveIntoIncoming = (from: Place, to: Place) =>
  transferFromAnyTree('movePersistedFile', from, to)

export const copyIntoIncoming = (from: Place, to: Place) =>
  transferFromAnyTree('copyPersistedFile', from, to)
