import { bridge } from '@window/services/bridge'

interface Place {
  prefixes: string[]
  name: string
}

export type Move = [from: Place, to: Place]

export function moveFile(from: Place, to: Place): Promise<boolean> {
  const request = {
    baseFolder: 'userData',
    prefixesFrom: from.prefixes,
    prefixesTo: to.prefixes,
    nameFrom: from.name,
    nameTo: to.name,
  }
  return bridge.invoke('renderer->main:movePersistedFile', JSON.stringify(request))
}

/** Wherever the file lies, it goes among the incoming ones: the sync uploads only from there. */
export async function moveIntoIncoming(from: Place, to: Place): Promise<Move> {
  const inTree = (tree: string, { prefixes, name }: Place) => ({
    prefixes: [tree, ...prefixes],
    name,
  })
  for (const tree of ['incomingFiles', 'files']) {
    const move: Move = [inTree(tree, from), inTree('incomingFiles', to)]
    if (await moveFile(...move)) return move
  }
  throw new Error(`The file ${from.name} could not be moved`)
}
