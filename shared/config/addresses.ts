export const FILES_SCHEME = 'rideva-files://'

/** Where a stock browser, which cannot fetch a private scheme, finds the same files. */
export const FILES_PATH = '/rideva-files/'

export const PAGES_URL = 'rideva-assets://frontend/'
