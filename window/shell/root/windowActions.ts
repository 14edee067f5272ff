import { AppEvent, bus } from '@window/services/bus'
import { bridge, useHostMessage } from '@window/services/host/bridge'
import { t } from '@window/services/i18n'
import { ref, watch } from 'vue'
import { useRouter } from 'vue-router'

/** Installs the macOS dock menu or the Windows jump list. */
export function setDockMenu(platform: string | null): void {
  const newEntry = t('button.newEntry')
  const settings = t('profile.settings')
  if (platform === 'darwin') {
    const menuItems = [
      { label: newEntry, postOpenWinMessage: 'newEntry' },
      { label: 'Zuzo', postOpenWinMessage: 'zuzo' },
      { label: settings, postOpenWinMessage: 'settings' },
    ]
    void bridge.invoke('renderer->main:handle', { key: 'setMenu', menuItems })
  } else if (platform === 'win32') {
    const menuItems = [
      { label: newEntry, id: 'new-entry' },
      { label: 'Zuzo', id: 'zuzo' },
      { label: settings, id: 'settings' },
    ]
    void bridge.invoke('renderer->main:handle', { key: 'setJumpList', menuItems })
  }
}

interface WindowState {
  /** Starting or locked: the last action waits until that is over. */
  isBlocked(): boolean
  isEditing(): boolean
}

/** Runs what the user picked in the dock menu or the jump list. */
export function useWindowActions({ isBlocked, isEditing }: WindowState): void {
  const router = useRouter()
  const pendingWindowAction = ref<string>()

  async function handleDockAction(): Promise<void> {
    if (isBlocked()) return
    const action = pendingWindowAction.value
    pendingWindowAction.value = undefined
    switch (action) {
      case 'newEntry':
      case 'new-entry':
        // A new entry would replace the text that is being written.
        if (!isEditing()) bus.emit(AppEvent.OPEN_NEW_EDITOR)
        break
      case 'settings':
        bus.emit(AppEvent.SETTINGS, 0)
        break
      case 'coach':
      case 'zuzo':
        await router.push('/zuzo')
    }
  }

  useHostMessage(
    'main->renderer:postOpenWinMessage',
    (action) => (pendingWindowAction.value = action),
  )
  watch([pendingWindowAction, isBlocked], handleDockAction)
}
