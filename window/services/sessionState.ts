import type { AutoUpdateStatus, OperatingSystem } from '@shared/channels/app'
import type { JournalSource, LatLng } from '@shared/journal/records'

interface Profile {
  displayName?: string | null
  photoURL?: string | null
  email?: string | null
}

/** A plain copy of the identity service's current user. */
export interface SignedInUser extends Profile {
  uid: string
  emailVerified: boolean
  providerData: (Profile & { providerId: string })[]
}

/** The account service's own record of the user. */
export interface UserInfo {
  locale?: string
  temperatureUnit?: string
}

/** A journal as the account service lists it. */
export interface CloudAccount {
  id: string
  linkedAccountId: string
  displayName: string
  emailLower?: string
  src?: JournalSource
  encryption?: { publicKey: string; encryptedPrivateKey: string } | null
  emailToken?: string
  zapierToken?: string
  /** `hour` is in UTC, and -1 once the reminders were stopped. */
  emailNotification?: { hour: number; emailLower?: string; verified?: boolean }
}

export interface SelfHostedDrive {
  url: string
  syncDriveId: string
  apiToken: string
}

/** By journal id. */
export type SyncProgress = Record<string, { current: number; total: number; isSyncing: boolean }>

/** Two filters are the same when `type` and `id` are equal. */
export interface SearchFilter {
  type: 'favourite' | 'tag' | 'activity' | 'sentiment'
  id: string | number
  externalId?: string
  name: string
  icon?: string
  color?: string
}

/** What belongs to the signed-in user and goes with the sign-out. */
export function userState() {
  return {
    user: null as SignedInUser | null,
    firebaseUserUid: null as string | null,
    userIdToken: null as string | null,
    /** Epoch milliseconds. */
    userIdTokenStoredTime: null as number | null,
    userInfo: null as UserInfo | null,
    /** Null until the service's list has been read. */
    userClouds: null as CloudAccount[] | null,
    syncProgress: {} as SyncProgress,
    /** How the self-hosted drives are reached, by journal id. */
    selfTokens: {} as Record<string, SelfHostedDrive>,
    searchQuery: { text: '', filters: [] as SearchFilter[] },
  }
}

/** What the window learns about this computer while it runs. */
export function deviceState() {
  return {
    sessionLatLngLocation: null as LatLng | null,
    platform: null as OperatingSystem | null,
    httpPort: null as number | null,
    secretKeys: {} as { googleApiKey?: string; mapTiler?: string; googleAnalyticsSecret?: string },
    autoUpdatePayload: null as AutoUpdateStatus | null,
  }
}
