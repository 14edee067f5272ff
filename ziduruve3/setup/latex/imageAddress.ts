import { isConfigured } from '@shared/config/publicConfig'

/** Stands for the base address of the user-content storage, which may move. */
const STORAGE_SCHEME = 'qka://'
const STORED_PDF = /(\/|%2F)o\.pdf(?=$|[?#])/

export function storedAddress(src: string, baseUrl: string): string {
  return src.startsWith(baseUrl) ? STORAGE_SCHEME + src.slice(baseUrl.length) : src
}

/** Where the picture is loaded from; a stored PDF has a thumbnail beside it. */
export function shownAddress(src: string, baseUrl: string): string {
  if (!src.startsWith(STORAGE_SCHEME)) return !src || URL.canParse(src) ? src : `qk://${src}`
  if (!isConfigured(baseUrl)) return ''
  return (baseUrl + src.slice(STORAGE_SCHEME.length)).replace(STORED_PDF, '$1t.png')
}
