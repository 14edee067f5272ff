import { t } from '@window/services/i18n'
import { onScopeDispose } from 'vue'
import { errorNotice } from './notices'
import type { UnsentChanges } from './unsentChanges'

/** Has the user's changes sent; the page that is open hears once how each run ended. */
export function useUnsentChanges<Change, Reply>(
  changes: UnsentChanges<Change, Reply>,
  user: { uid: string },
  onTaken: (reply: Reply) => void = () => {},
) {
  let followed: Promise<unknown> | undefined
  let isPageThere = true
  onScopeDispose(() => (isPageThere = false))

  function follow(run: Promise<Reply | undefined>) {
    const { uid } = user
    const isHeard = () => isPageThere && user.uid === uid
    followed = run
    run.then(
      (reply) => reply && isHeard() && onTaken(reply),
      () => isHeard() && errorNotice(t('zuzo.errors.preferencesSaveFailed')),
    )
  }

  /** Settles when the run has ended, well or badly. */
  async function send(): Promise<void> {
    const run = changes.flush(user.uid)
    if (run !== followed) follow(run)
    await run.catch(() => {})
  }

  async function save(change: Change): Promise<void> {
    changes.add(user.uid, change)
    await send()
  }

  return { send, save }
}
