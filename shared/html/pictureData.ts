import { isQuickPicture } from './quickPicture'

declare const atob: (text: string) => string

const DATA_ADDRESS = /^\s*data:image\/([^,]*),/i

function bytesIn(header: string, data: string): Uint8Array {
  const text = data.replace(/%([\da-f]{2})/gi, (_, code) => String.fromCharCode(parseInt(code, 16)))
  try {
    const content = /;\s*base64\s*$/i.test(header) ? atob(text) : text
    const bytes = new Uint8Array(content.length)
    for (let at = 0; at < content.length; at++) bytes[at] = content.charCodeAt(at)
    return bytes
  } catch {
    return new Uint8Array()
  }
}

/** Whether a page may show the picture at this address itself. Those of the web are looked at when they come. */
export function isQuicklyDrawn(address: string): boolean {
  if (!/^\s*data:/i.test(address)) return true
  // Browsers pass over such blanks in an address.
  const whole = address.replace(/[\t\n\r]/g, '')
  const [start, header] = DATA_ADDRESS.exec(whole) ?? []
  return !!start && !!header && isQuickPicture(bytesIn(header, whole.slice(start.length)))
}

/** The addresses of a `srcset`, and what stands between them. One of data holds a comma itself. */
export const addressesIn = (srcset: string) => srcset.split(/\s+|,(?=data:)/i)
