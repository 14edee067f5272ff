export const SyncState = {
  SYNCED: 1,
  NOT_SYNCED: 0,
  /** A second-generation entry whose text has not been fetched yet. */
  PARTIALLY_SYNCED: -1,
} as const
export type SyncState = (typeof SyncState)[keyof typeof SyncState]

export const CompressedState = {
  /** Added on this computer. */
  COMPRESSED_NO: 0,
  /** Only Drive's reduced copy was fetched. */
  COMPRESSED_YES: 1,
  /** The full file was fetched. */
  COMPRESSED_NOT_REQUIRED: -1,
} as const
export type CompressedState = (typeof CompressedState)[keyof typeof CompressedState]

/** The steps the editor offers. Imports and servers may bring any number in between. */
export const SentimentValue = {
  NONE: 0,
  DOWN: 0.25,
  SAD: 0.75,
  NEUTRAL: 1,
  HAPPY: 1.25,
  EXCITED: 1.75,
} as const

export const ActivityCode = {
  NONE: 0,
  STATIONARY: 1,
  EATING: 2,
  WALKING: 3,
  RUNNING: 4,
  BIKING: 5,
  AUTOMOTIVE: 6,
  FLYING: 7,
} as const
