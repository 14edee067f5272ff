/** `RIDEVA_*` values by name, as `.env.example` lists them. */
export type Settings = Record<string, string | undefined>

/** The id of the JSON script element in which every page carries the record. */
export const CONFIG_ELEMENT_ID = 'rideva-config'

/** Where a worker, which has no page, reads the record. */
export const CONFIG_PATH = '/config.json'

export type PublicConfig = ReturnType<typeof resolveConfig>

/** The configuration that the window, its frames and its workers share with the host. */
export function resolveConfig(settings: Settings, facts: { version: string; build: string }) {
  const text = (name: string, fallback = '') => settings[`RIDEVA_${name}`] || fallback
  const address = (name: string, fallback = '') => text(name, fallback).replace(/\/+$/, '')

  const websiteUrl = address('WEBSITE_URL', 'https://www.rideva.invalid')
  const functionsBaseUrl = address('FUNCTIONS_URL', `${websiteUrl}/api/v1`)
  const syncHost = address('SYNC_HOST_URL', 'https://sync.rideva.invalid')
  const isProduction = text('PRODUCTION') !== 'false'
  const stage = isProduction ? 'production' : 'development'

  return {
    isProduction,
    version: facts.version,
    build: text('BUILD', facts.build),

    functionsBaseUrl,
    functions2BaseUrl: `${syncHost}/api2/v1`,
    syncBaseUrl: address('SYNC_URL', `${syncHost}/v1`),
    coachBaseUrl: address('COACH_URL', 'https://coach.rideva.invalid'),
    zedazevBaseUrl: address('ZEDAZEV_URL', `${syncHost}/zedazev/v1`),
    zuzoFunctionsBaseUrl: functionsBaseUrl,
    zuzoZedazevBaseUrl: address('ZUZO_ZEDAZEV_URL', `${syncHost}/zedazev/v3`),
    zuzoAssetsBaseUrl: address('ZUZO_ASSETS_URL', 'https://zuzo.rideva.invalid'),
    weatherProviderUrl: text('WEATHER_PROVIDER_URL', 'https://weather.rideva.invalid'),
    assetsBaseUrl: address('ASSETS_URL', 'https://assets.rideva.invalid'),
    userContentBaseUrl: address('USER_CONTENT_URL', 'https://content.rideva.invalid'),
    googleApisBaseUrl: address('GOOGLE_APIS_URL', 'https://www.googleapis.com'),
    mapTilesBaseUrl: address('MAP_TILES_URL', 'https://api.maptiler.com'),

    websiteUrl,
    helpDeskUrl: address('HELP_DESK_URL', 'https://help.rideva.invalid'),
    blogUrl: address('BLOG_URL', 'https://blog.rideva.invalid'),
    chatBoxId: text('CHAT_BOX_ID', 'Vd8xNq2sLm5tPw9cBz4J'),
    whatsAppChatUrl: address('WHATSAPP_CHAT_URL', 'https://whatsapp.rideva.invalid'),
    inboundMailDomain: text('INBOUND_MAIL_DOMAIN', 'mail.rideva.invalid'),
    /** The video about sync drives: an embeddable player, and its HLS stream with a still. */
    tutorial: {
      playerUrl: text('TUTORIAL_PLAYER_URL'),
      streamUrl: text('TUTORIAL_STREAM_URL'),
      posterUrl: text('TUTORIAL_POSTER_URL'),
    },

    firebase: {
      apiKey: text('FIREBASE_API_KEY'),
      authDomain: text('FIREBASE_AUTH_DOMAIN'),
      projectId: text('FIREBASE_PROJECT_ID'),
      appId: text('FIREBASE_APP_ID'),
      databaseURL: address('FIREBASE_DATABASE_URL'),
      storageBucket: text('FIREBASE_STORAGE_BUCKET'),
      uploadsBucket: text('FIREBASE_UPLOADS_BUCKET'),
    },
    firebaseEmulators: {
      authUrl: address('FIREBASE_AUTH_EMULATOR_URL'),
      databaseUrl: address('FIREBASE_DATABASE_EMULATOR_URL'),
      storageUrl: address('FIREBASE_STORAGE_EMULATOR_URL'),
    },
    recaptcha: {
      scriptUrl: address('RECAPTCHA_SCRIPT_URL', 'https://www.google.com/recaptcha/api.js'),
      v3SiteKey: text('RECAPTCHA_SITE_KEY', '9Tq3ZbRw8PkYm2VnXc5HsLd7GfJe4UaQo1WiKt6B'),
    },
    zapier: {
      cdnUrl: address('ZAPIER_CDN_URL', 'https://cdn.zapier.com'),
      scriptDigest: text('ZAPIER_SCRIPT_DIGEST'),
      styleDigest: text('ZAPIER_STYLE_DIGEST'),
    },
    errorReporting: {
      url: address('ERROR_REPORTING_URL', 'https://errors.rideva.invalid'),
      apiKey: text('ERROR_REPORTING_KEY', '7a9d04f1b6c83e52d0f7a1946bc8e3d5'),
      environment: stage,
      releaseStage: stage,
      enabledReleaseStages: ['production'],
      appVersion: facts.version,
    },
  }
}

/** False for an empty address and for the `.invalid` defaults, to which nothing may be sent. */
export function isConfigured(address: string): boolean {
  return address !== '' && !/^[a-z]+:\/\/[^/?#]*\.invalid(?:[:/?#]|$)/i.test(address)
}
