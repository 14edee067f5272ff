/*
 * Reads a picture element with an adaptive glyph into an inline node whose images can outlast the
 * page. Parsing leaves the blob addresses in the attributes and starts to read each into a data
 * URL; rendering to HTML puts the data URLs in their place. The two meet in the editor's storage,
 * so the readings must be awaited before a document is written.
 */
import { type Editor, Node } from '@tiptap/core'
import { componentView } from '../shared/componentView'
import AppleGlyphView from './views/AppleGlyphView.vue'

interface GlyphStorage {
  /** The data URL of the picture behind each blob address, which dies with the page. */
  blobUrls: Map<string, string>
  /** A document written before these end would lose its pictures. */
  readings: Promise<void>[]
}

declare module '@tiptap/core' {
  interface Storage {
    appleGlyph: GlyphStorage
  }
}

const GLYPH_TYPE = 'image/x-apple-adaptive-glyph'

async function readAsDataUrl(address: string): Promise<string> {
  const picture = await (await fetch(address)).blob()
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(picture)
  })
}

function keepPicture({ blobUrls, readings }: GlyphStorage, address: string): void {
  if (!address.startsWith('blob:') || blobUrls.has(address)) return
  // The empty entry is set before the reading starts, so an address met again is not read twice.
  // It stays if the reading fails. As the failure is caught here, awaiting the readings does not
  // throw.
  blobUrls.set(address, '')
  readings.push(
    readAsDataUrl(address).then(
      (dataUrl) => void blobUrls.set(address, dataUrl),
      (error) => console.warn('A glyph could not be read', error),
    ),
  )
}

/** The schema's functions get a `storage` of their own, which is not the editor's. */
function storageOf({ editor, storage }: { editor?: Editor; storage: GlyphStorage }): GlyphStorage {
  return editor?.storage.appleGlyph ?? storage
}

export const appleGlyph = Node.create<object, GlyphStorage>({
  name: 'appleGlyph',
  group: 'inline',
  inline: true,
  atom: true,

  addStorage: () => ({ blobUrls: new Map(), readings: [] }),
  addAttributes: () => ({ srcset: { default: '' }, src: { default: '' }, alt: { default: '' } }),

  parseHTML() {
    const getAttrs = (picture: HTMLElement) => {
      const source = picture.querySelector(`source[type="${GLYPH_TYPE}"]`)
      const image = picture.querySelector('img')
      // A picture that lacks either part is no glyph, and is left to other rules.
      if (!source || !image) return false
      const srcset = source.getAttribute('srcset') ?? ''
      const src = image.getAttribute('src') ?? ''
      keepPicture(storageOf(this), srcset)
      keepPicture(storageOf(this), src)
      return { srcset, src, alt: image.alt }
    }
    return [{ tag: 'picture', getAttrs }]
  },

  renderHTML({ node: { attrs } }) {
    // Addresses other than blobs are not in the map and are written as they are. A blob that is
    // still being read, or could not be, gives an empty address, as only a missing entry falls
    // back.
    const lasting = (address: string) => storageOf(this).blobUrls.get(address) ?? address
    return [
      'picture',
      ['source', { srcset: lasting(attrs.srcset), type: GLYPH_TYPE }],
      ['img', { src: lasting(attrs.src), alt: attrs.alt }],
    ]
  },

  addNodeView: () => componentView(AppleGlyphView),
})
