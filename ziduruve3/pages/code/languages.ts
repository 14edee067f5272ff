import { LanguageDescription } from '@codemirror/language'
import { languages } from '@codemirror/language-data'
import type { Extension } from '@codemirror/state'

/** The host's language values and the editor's modes; where it lacks one, the nearest kin. */
const modeNames = new Map(
  Object.entries({
    tex: 'sTeX',
    yaml: 'YAML',
    md: 'Markdown',
    markdown: 'Markdown',
    python: 'Python',
    java: 'Java',
    js: 'JavaScript',
    c: 'C++',
    'c++': 'C++',
    cpp: 'C++',
    haskell: 'Haskell',
    html: 'HTML',
    matlab: 'Octave',
    pascal: 'Pascal',
    perl: 'Perl',
    r: 'R',
    ruby: 'Ruby',
    csharp: 'C#',
    css: 'CSS',
    django: 'Jinja',
    go: 'Go',
    json: 'JSON',
    lua: 'Lua',
    mysql: 'MySQL',
    ocaml: 'OCaml',
    php: 'PHP',
    sass: 'Sass',
    sql: 'SQL',
    xml: 'XML',
  }),
)

/** Highlighting for the host's language value, with completion for YAML; nothing for plain text. */
export async function loadLanguage(lang: string): Promise<Extension> {
  const name = lang.includes('latex') ? 'LaTeX' : modeNames.get(lang)
  const mode = name && LanguageDescription.matchLanguageName(languages, name, false)
  if (!mode) return []
  if (lang !== 'yaml') return mode.load()
  const { frontMatterCompletion } = await import('./frontMatterCompletion')
  return [await mode.load(), frontMatterCompletion]
}
