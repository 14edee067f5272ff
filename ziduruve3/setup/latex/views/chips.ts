// What the chip of each kind of node shows, and which dialog it asks for.
import { mdiCodeBraces, mdiCodeJson, mdiFlagOutline, mdiFountainPenTip } from '@mdi/js'
import { mdiKeyboardTab, mdiPackageVariantClosed, mdiTagOutline } from '@mdi/js'
import type { Attrs } from '@tiptap/pm/model'
import { latexDialogs } from './hostDialogs'

/**
 * `open` looks up the dialogs only when it is called, and does nothing if the host offers no such
 * dialog.
 */
interface Chip {
  color: string
  icon: string
  label: string
  open(): void
}

const LONGEST_ID = 25

export const COMMAND_LOOK = { color: '#2080f0', icon: mdiFlagOutline }
export const ENVIRONMENT_LOOK = { color: 'var(--accent-color)', icon: mdiPackageVariantClosed }
export const LABEL_LOOK = { color: '#e5484d', icon: mdiTagOutline }

const listing =
  (what: string) =>
  ({ content, language }: Attrs): Chip => ({
    color: '#f01ae1',
    icon: mdiCodeJson,
    label: `${what} ${language || 'text'}`,
    open: () => latexDialogs().openSyntaxHighlightingDialog?.(what, content, language),
  })

/**
 * The ellipsis counts towards the limit: 25 characters stay whole, while 26 become the first 24
 * and the ellipsis.
 */
const shortened = (id: string) => (id.length > LONGEST_ID ? `${id.slice(0, LONGEST_ID - 1)}…` : id)

/**
 * The keys are node names, and each function gets the attributes of its node.
 */
export const CHIPS: Record<string, (attributes: Attrs) => Chip> = {
  // A leading `\protect` is skipped, so `\protect\foo{x}` shows "foo". Text without a backslash is
  // shown whole.
  command: ({ command }) => ({
    ...COMMAND_LOOK,
    label: /(?:\\protect\s*)?\\([\w@,/*-]*)/.exec(command)?.[1] ?? command,
    open: () => latexDialogs().openCommandDialog?.(command),
  }),
  // Only the first 99 characters are searched for a name, however long the source is.
  // `\begin{align*}` shows "align*", and a start without any command shows "source".
  environment: ({ environment }) => ({
    ...ENVIRONMENT_LOOK,
    label: /\\(?:begin\{)?([\w@*]+)/.exec(environment.slice(0, 99))?.[1] ?? 'source',
    open: () => latexDialogs().openEnvironmentDialog?.(environment),
  }),
  // The second colour overrides that of LABEL_LOOK for any name but `label`; spreading false adds
  // nothing.
  label: ({ raw, name }) => ({
    ...LABEL_LOOK,
    ...(name !== 'label' && { color: '#d9830b' }),
    label: raw || `Unnamed ${name}`,
    open: () => latexDialogs().openLabelDialog?.(raw, '', name),
  }),
  vskip: ({ name, sizing, unit }) => ({
    color: '#8a2be2',
    icon: mdiKeyboardTab,
    label: `${name || 'vskip'}: ${sizing} ${unit || 'pt'}`,
    // The dialog gets the unit as stored; the fallback to pt is for the label alone.
    open: () => latexDialogs().openVskipDialog?.(sizing, unit),
  }),
  group: ({ group }) => ({
    color: '#795548',
    icon: mdiCodeBraces,
    label: 'group',
    open: () => latexDialogs().openGroupDialog?.(group),
  }),
  // The first character of the token is cut off, so `\foo` reads "def: foo".
  def: ({ token, raw }) => ({
    color: '#f5890f',
    icon: mdiFlagOutline,
    label: token && `def: ${token.slice(1)}`,
    open: () => latexDialogs().openDefDialog?.(token, raw),
  }),
  citation: ({ name, id, prefix, suffix }) => ({
    color: '#e65aa2',
    icon: mdiFountainPenTip,
    label: `${name || 'cite'}: ${shortened(id)}`,
    // The dialog gets the full id, as only the label is shortened.
    open: () => latexDialogs().openCitationDialog?.(name, id, prefix, suffix),
  }),
  lstlisting: listing('lstlisting'),
  minted: listing('minted'),
}
