import { BINDING, createCodec, type PageMessage } from '../protocol'

const CHUNK = 0x8000

export const codec = createCodec({
  encode(bytes) {
    let binary = ''
    for (let start = 0; start < bytes.length; start += CHUNK) {
      binary += String.fromCharCode(...bytes.subarray(start, start + CHUNK))
    }
    return btoa(binary)
  },
  decode: (text) => Uint8Array.from(atob(text), (character) => character.charCodeAt(0)),
})

export function post(message: PageMessage): void {
  Reflect.get(window, BINDING)(codec.encode(message))
}
