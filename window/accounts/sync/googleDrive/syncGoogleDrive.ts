import { fetchDriveAccessToken } from '../../clients/clouds'
import { GoogleDriveClient } from '../../clients/googleDrive'
import { withRetry } from '../../clients/requests'
import type { JournalRun } from '../journalRun'
import { StatusCode } from '../statusCodes'
import { followChanges, listAllFiles } from './changes'
import { sendDeletions } from './deletions'
import { downloadEntries, uploadEntries } from './entries'
import { downloadMedia, uploadMedia } from './media'

export async function syncGoogleDrive(run: JournalRun): Promise<void> {
  const { linkedAccountId, pacing, signal } = run
  const fetchToken = async () =>
    fetchDriveAccessToken(await run.signedInClient(), linkedAccountId, signal)
  const drive = new GoogleDriveClient(() => withRetry(fetchToken, pacing), pacing)
  if (!(await run.step(StatusCode.CONNECT, () => drive.authorization()))) return

  await run.step(StatusCode.PULL_CHANGES, async () => {
    await followChanges(run, drive, run.account.pageToken || (await listAllFiles(run, drive)))
  })
  // Without a place in the change list, nobody would hear what becomes of an upload.
  if (!(await run.savedState()).pageToken) return

  // An entry may have got a photo that only the changes tell of.
  if (!run.status) await sendDeletions(run, drive)
  await downloadEntries(run, drive)
  await uploadEntries(run, drive)
  await uploadMedia(run, drive)
  await downloadMedia(run, drive)
  if (!run.status) await run.saveState({ firstTimeSynced: true })
}
