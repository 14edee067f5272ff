import { isEndlessInText } from './endlessPicture'

declare const atob: (text: string) => string

const DATA_ADDRESS = /^\s*data:image\/([^,]*),/i

/** Browsers pass over such blanks in an address. */
const withoutBlanks = (address: string) => address.replace(/[\t\n\r]/g, '')

/** Whether the address itself holds a drawing. */
export const isDrawing = (address: string) =>
  /^\s*data:/i.test(address) && /^svg/i.test(DATA_ADDRESS.exec(withoutBlanks(address))?.[1] ?? '')

function bytesIn(header: string, data: string): Uint8Array {
  const text = data.replace(/%([\da-f]{2})/gi, (_, code) => String.fromCharCode(parseInt(code, 16)))
  try {
    const content = /;\s*base64\s*$/i.test(header) ? atob(text) : text
    return Uint8Array.from(content, (character) => character.charCodeAt(0))
  } catch {
    return new Uint8Array()
  }
}

/** Whether the address itself holds a picture that the window would hardly do anything but draw. */
export function isEndlessAddress(address: string): boolean {
  if (!/^\s*data:/i.test(address)) return false
  const whole = withoutBlanks(address)
  const [start, header] = DATA_ADDRESS.exec(whole) ?? []
  return !!start && !!header && isEndlessInText(bytesIn(header, whole.slice(start.length)))
}

/** Whether a page may show the picture at this address without trying it first. */
export const isQuicklyDrawn = (address: string) => !isDrawing(address) && !isEndlessAddress(address)

/** The addresses of a `srcset`, and what stands between them. One of data holds a comma itself. */
export const addressesIn = (srcset: string) => srcset.split(/\s+|,(?=data:)/i)
