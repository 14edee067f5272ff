import { defineAsyncComponent, type Component } from 'vue'

const smiles = defineAsyncComponent(() => import('./SmilesStructureView.vue'))

// The renderers are large: each loads when its first view is shown.
const views = new Map<string, Component>([
  ['abc', defineAsyncComponent(() => import('./AbcNotationView.vue'))],
  ['markmap', defineAsyncComponent(() => import('./MarkmapView.vue'))],
  ['mermaid', defineAsyncComponent(() => import('./MermaidDiagramView.vue'))],
  ['smiles', smiles],
  ['smi', smiles],
])

/** The view that draws code of this language, given as its `value`. */
export function diagramViewFor(language: string): Component | undefined {
  return views.get(language)
}
