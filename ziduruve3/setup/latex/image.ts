/*
 * Adapts the shared image node to LaTeX documents, with its own attributes and a Vue component
 * that draws it. The base address for user content is read from the page into the storage of the
 * node.
 */
import { CONFIG_ELEMENT_ID, type PublicConfig, resolveConfig } from '@shared/config/publicConfig'
import { drawnBy } from '../shared/componentView'
import { image as plainImage } from '../word/blocks'
import { textAttributes } from './typedNode'
import LatexImageView from './views/LatexImageView.vue'

declare module '@tiptap/core' {
  interface Storage {
    image: { baseUrl: string }
  }
}

/** A page served by another host carries no configuration. */
function readConfig(): PublicConfig {
  const json = document.getElementById(CONFIG_ELEMENT_ID)?.textContent
  return json ? JSON.parse(json) : resolveConfig({}, { version: '', build: '' })
}

export const image = plainImage.extend({
  // The slash lets a path follow the base directly.
  addStorage: () => ({ baseUrl: `${readConfig().userContentBaseUrl}/` }),
  addAttributes: () => textAttributes({ src: null, alt: null, title: null }),
  addNodeView: () => drawnBy(LatexImageView),
})
