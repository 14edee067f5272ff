/*
 * Builds the light and the dark theme of the code editor from two palettes of the same shape. One
 * function turns a palette into both the styles of the editor's surface and the colours of its
 * syntax, so that a rule changed there changes both themes. They are built once, when the module
 * loads.
 */
import { HighlightStyle, syntaxHighlighting } from '@codemirror/language'
import type { Extension } from '@codemirror/state'
import { EditorView } from '@codemirror/view'
import { tags } from '@lezer/highlight'

type Palette = Record<
  'text' | 'background' | 'gutter' | 'keyword' | 'string' | 'constant' | 'name' | 'comment',
  string
>

const chrome: Palette = {
  text: '#000',
  background: '#fff',
  gutter: '#f3f3f3',
  keyword: '#930f80',
  string: '#1a1aa6',
  constant: '#0000cd',
  name: '#31708f',
  comment: '#236e24',
}

const monokai: Palette = {
  text: '#f8f8f2',
  background: '#272822',
  gutter: '#2f3129',
  keyword: '#f92672',
  string: '#e6db74',
  constant: '#ae81ff',
  name: '#a6e22e',
  comment: '#98937c',
}

/**
 * The page's CSS variables decide these colours in both themes; the values behind the commas serve
 * where a variable is not set.
 */
const accent = 'var(--accent-color, #00c8ab)'
const translucentAccent = 'var(--accent-color-transparent, rgba(0, 200, 171, .4))'

function theme(palette: Palette, dark: boolean): Extension {
  const surface = {
    '&': { height: '100%', color: palette.text, backgroundColor: palette.background },
    '.cm-content': { padding: '16px 10px', caretColor: accent },
    '.cm-content ::selection': { backgroundColor: translucentAccent },
    '.cm-gutters': { border: 'none', backgroundColor: palette.gutter },
    '.cm-selectionMatch': { background: 'none', outline: `1px solid ${translucentAccent}` },
    '.cm-tooltip.cm-tooltip-autocomplete > ul > li:is([aria-selected], :hover)': {
      color: 'inherit',
      backgroundColor: translucentAccent,
    },
  }
  // Several tags share one colour of the palette. A tag without a rule takes that of its parent
  // tag, as a line comment takes that of comment; where there is none, the text colour stays.
  const syntax = HighlightStyle.define([
    { tag: [tags.keyword, tags.operator, tags.tagName, tags.heading], color: palette.keyword },
    { tag: [tags.string, tags.regexp, tags.link], color: palette.string },
    { tag: [tags.number, tags.bool, tags.atom], color: palette.constant },
    {
      tag: [tags.propertyName, tags.typeName, tags.function(tags.variableName)],
      color: palette.name,
    },
    { tag: [tags.comment, tags.meta], color: palette.comment },
    { tag: tags.strong, fontWeight: 'bold' },
    { tag: tags.emphasis, fontStyle: 'italic' },
  ])
  // The dark flag tells CodeMirror which of its own base styles to use for what is not set here.
  return [EditorView.theme(surface, { dark }), syntaxHighlighting(syntax)]
}

/**
 * The names here are the ones that setTheme accepts.
 */
export const themes = { light: theme(chrome, false), dark: theme(monokai, true) }
