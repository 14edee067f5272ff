/*
 * Holds the state of the gem dialog and loads its two listings, rewards and history, when their
 * tab is chosen. Requests go through `call`, which hands the balance in a reply to the wallet and
 * answers `undefined` for a failure as well as for a user who has changed meanwhile. Functions
 * keep hold of the listing they began with, so that their results go there even after `clear` has
 * put in another.
 */
import { reactive, ref, toRefs } from 'vue'
import { textOf } from '../core/checks'
import { successNotice } from '../core/notices'
import type { Scope } from '../core/scope'
import { rewardsOf, transactionsOf, type Reward, type TokenTransaction } from './gemRecords'
import { callGems } from './gemsClient'
import type { Celebration } from './useCelebration'
import type { Wallet } from './useWallet'

type GemTab = 'rewards' | 'history'

interface Listing<Row> {
  rows: Row[]
  state?: 'loading' | 'loaded' | 'failed'
  cursor?: unknown
}

/** The gem dialog: the rewards that can be earned, and where the gems came from and went. */
export function useRewards(scope: Scope, wallet: Wallet, celebration: Celebration) {
  const dialogOpen = ref(false)
  const tab = ref<GemTab>('rewards')
  /** A listing is dropped by replacing it, so a late answer lands in one that nobody shows. */
  const lists = reactive<{ offers: Listing<Reward>; history: Listing<TokenTransaction> }>({
    offers: { rows: [] },
    history: { rows: [] },
  })
  const claiming = reactive(new Set<string>())

  async function call(...request: Parameters<typeof callGems>) {
    const isCurrent = scope.drive.capture()
    const reply = await callGems(...request).catch(() => undefined)
    if (!reply || !isCurrent()) return undefined
    wallet.takeBalance(reply)
    return reply
  }

  async function loadRewards() {
    const { offers } = lists
    if (offers.state === 'loading') return
    offers.state = 'loading'
    const reply = await call('rewards/get')
    offers.state = reply ? 'loaded' : 'failed'
    if (reply) offers.rows = rewardsOf(reply.rewards)
  }

  function forgetHistory() {
    lists.history = { rows: [] }
  }

  async function loadGemHistory(fromStart: boolean) {
    // A load under way also turns away one from the start; a replaced listing has no state and
    // lets the next load through.
    if (lists.history.state === 'loading') return
    if (fromStart) forgetHistory()
    // Read only after the possible replacement above, or the rows would land in the dropped
    // listing.
    const { history } = lists
    history.state = 'loading'
    const reply = await call('transactions', { cursor: history.cursor })
    history.state = reply ? 'loaded' : 'failed'
    if (!reply) return
    history.rows.push(...transactionsOf(reply.transactions))
    // An empty cursor becomes `undefined`, and a load without a cursor asks from the beginning.
    history.cursor = reply.nextCursor || undefined
  }

  async function claimReward({ id, available }: Reward) {
    const { offers } = lists
    // The set holds the ids of claims under way, so a second press on the same reward sends
    // nothing, while other rewards can be claimed alongside.
    if (claiming.has(id) || !available) return
    claiming.add(id)
    const reply = await call('rewards/claim', { rewardId: id })
    claiming.delete(id)
    offers.state = reply ? 'loaded' : 'failed'
    // Without a valid reward in the reply this loop has no rounds, and the rows stay as they are.
    for (const reward of rewardsOf([reply?.reward])) {
      const index = offers.rows.findIndex((row) => row.id === reward.id)
      // A reward that is not listed yet is appended, as the index equal to the length is the next
      // free place; a listed one is replaced where it stands.
      offers.rows[index < 0 ? offers.rows.length : index] = reward
    }
    if (reply?.claimed !== true) return
    const message = textOf(reply.message)
    if (message) successNotice(message)
    // The claim has added a transaction, so the history is fetched anew when its tab is next
    // chosen.
    forgetHistory()
    if (!id.startsWith('daily-')) return
    // The dialog closes before the celebration starts.
    dialogOpen.value = false
    await celebration.celebrateDailyReward()
  }

  async function chooseTab(chosen: GemTab) {
    tab.value = chosen
    if (chosen === 'rewards') await loadRewards()
    else if (lists.history.state !== 'loaded') await loadGemHistory(true)
  }

  async function openGemDialog() {
    dialogOpen.value = true
    // Gems may have been earned or spent since the history was last shown.
    forgetHistory()
    await chooseTab('rewards')
  }

  function clear() {
    dialogOpen.value = false
    lists.offers = { rows: [] }
    forgetHistory()
  }

  return reactive({
    ...toRefs(lists),
    dialogOpen,
    tab,
    claiming,
    openGemDialog,
    chooseTab,
    loadRewards,
    loadGemHistory,
    claimReward,
    clear,
  })
}
