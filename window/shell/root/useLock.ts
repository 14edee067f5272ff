import { until } from '@vueuse/core'
import { syncRunning } from '@window/accounts/syncRunning'
import { bridge, useHostMessage } from '@window/services/host/bridge'
import { keepOpenDrafts } from '@window/services/host/drafts'
import { hasUnfinishedWork, locked } from '@window/services/lock'
import { useMainStore } from '@window/services/mainStore'
import { keepPlaces } from '@window/views/list/readerPlaces'
import { nextTick, watch } from 'vue'
import { useRouter } from 'vue-router'
import type { DialogManager } from '../dialogs/dialogManager'

/** One that is only taken off the page could be started again by the desktop's media keys. */
function endPlayback(): void {
  for (const player of document.querySelectorAll<HTMLMediaElement>('audio, video')) {
    player.removeAttribute('src')
    player.load()
  }
  if (document.pictureInPictureElement) document.exitPictureInPicture().catch(console.error)
}

interface WindowState {
  isAway(): boolean
  /** Whether no work waits for its user to be back, to be told of its end or to go on with it. */
  isWorkShown(): boolean
}

/**
 * A locked window is one that has just started: it holds nothing of the journal yet. So locking
 * takes the interface down and then loads the window anew, which also ends what the browser itself
 * has open, such as its find bar or a print preview.
 */
export function useLock(dialogs: DialogManager, { isAway, isWorkShown }: WindowState) {
  const store = useMainStore()
  const router = useRouter()
  const mayReload = () => !syncRunning.value && !hasUnfinishedWork() && isWorkShown()

  async function lock(): Promise<void> {
    if (locked.value) return
    endPlayback()
    locked.value = true
    keepPlaces()
    dialogs.closeAll()
    await nextTick()
    do {
      // A reload under someone who is there, such as after a sleep, would swallow half a passcode.
      await until(() => mayReload() && isAway()).toBe(true)
      // What work has just added to a draft would come too late at the reload itself.
      await keepOpenDrafts()
    } while (!isAway())
    if (locked.value) location.reload()
  }

  const tellHost = () => bridge.send('locked', locked.value)

  function lockAtStart(): void {
    locked.value = Boolean(store.passcode)
    tellHost()
  }

  // The browser's keys and buttons for going back and forth would change the page unseen. They have changed the
  // history by the time that the router asks.
  router.beforeEach(
    (_, { fullPath }) => !locked.value || router.options.history.state.current === fullPath,
  )
  useHostMessage('main->renderer:lock', () => void lock())
  watch(locked, tellHost)

  return { lockAtStart }
}
