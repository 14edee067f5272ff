/** Where an entry lies since it was moved into another journal. */
export interface Whereabouts {
  linkedAccountId: string
  id: string | number
  /** The present name of each file, by the media id that it had. */
  fileNames: Map<string, string>
}

const moved = new Map<string, Whereabouts>()

/** For an editor that had the entry open meanwhile, which must not bring it back. */
export function rememberMove(jId: string, whereabouts: Whereabouts): void {
  moved.set(jId, whereabouts)
}

export function whereaboutsOf(id: string | number | null): Whereabouts | undefined {
  return typeof id === 'string' ? moved.get(id) : undefined
}
