import type { HostContext } from '@host/app/context'
import type { FileFilter } from '@host/platform/desktopPlatform'
import type { OpenDialogTexts, SaveDialogTexts } from '@shared/channels/files'
import { z } from 'zod'

export const openDialogTexts = z.object({
  exts: z.array(z.string()),
  title: z.string(),
  selectBtnLabel: z.string(),
  filterNameExt: z.string(),
})

export const saveDialogTexts = z.object({
  ext: z.string(),
  title: z.string(),
  saveBtnLabel: z.string(),
  filterNameExt: z.string(),
})

/** The chosen paths; none when the dialog is cancelled. */
export function chooseFiles(
  { platform }: HostContext,
  texts: OpenDialogTexts,
  { multiple = false } = {},
): Promise<string[]> {
  return platform.dialogs.open({
    title: texts.title,
    buttonLabel: texts.selectBtnLabel,
    filters: [{ name: texts.filterNameExt, extensions: texts.exts }],
    multiple,
  })
}

/** A title as the name of a file that every system takes, with its extension. */
function fileNameOf(title: string, ext: string): string {
  const name = title.replace(/[\\/:*?"<>|\p{Cc}]/gu, '-')
  return !ext || name.toLowerCase().endsWith(`.${ext.toLowerCase()}`) ? name : `${name}.${ext}`
}

/** Null when the dialog is cancelled or there is no window to hold it. */
export async function chooseTarget(
  context: HostContext,
  texts: SaveDialogTexts,
  proposedName: string,
  moreFilters: FileFilter[] = [],
): Promise<string | null> {
  if (!context.mainWindow()) return null
  const options = {
    title: texts.title,
    buttonLabel: texts.saveBtnLabel,
    defaultPath: fileNameOf(proposedName, texts.ext),
    filters: [{ name: texts.filterNameExt, extensions: [texts.ext] }, ...moreFilters],
  }
  return context.windowLock.ask((closing) => context.platform.dialogs.save(options, closing))
}
