/*
 * Keeps a purse of gems for each user and answers the calls that read it, claim rewards and buy
 * totems. Every change of balance goes through `book`, which also records a transaction, and those
 * transactions in turn decide which rewards are still open. `route` finds the purse and adds the
 * balance to the reply.
 */
import { refuse } from '../frame/exchange'
import type { FunctionsService } from '../functionsService'
import type { User } from '../users'
import type { TotemCatalogue } from './totemCatalogue'

const HISTORY_PAGE = 20
const LABELS = { actionLabel: 'Claim', completedLabel: 'Done' }
const REWARDS = [
  {
    id: 'daily-visit',
    amount: 10,
    claimMode: 'button',
    name: 'Daily visit',
    description: 'Drop by once a day.',
  },
  {
    id: 'care',
    amount: 5,
    claimMode: 'event',
    name: 'Green fingers',
    description: 'Water a plant or feed a pet.',
  },
]

/** One user's gems. */
class Purse {
  tokenBalance = 0
  readonly totemInventory: string[] = []
  /** The newest first. */
  readonly transactions: { delta: number; message: string; rewardId?: string }[] = []
  /** Granted, and not yet shown to the user. */
  readonly pending: { id: string; amount: number }[] = []

  constructor() {
    // Booked like any other change, so the history adds up to the balance from the start.
    this.book(20, 'Welcome coins')
  }

  book(delta: number, message: string, rewardId?: string): void {
    this.tokenBalance += delta
    // Numbered by the count before the record is added: t0, t1 and so on.
    const record = { id: `t${this.transactions.length}`, createdAt: new Date().toJSON() }
    this.transactions.unshift({ ...record, delta, message, rewardId })
  }

  rewards() {
    // A reward is open until a transaction carries its id, so each can be had once per purse.
    // Purchases carry no reward id and close nothing.
    const isOpen = (id: string) => this.transactions.every(({ rewardId }) => rewardId !== id)
    return REWARDS.map((reward) => ({ ...reward, ...LABELS, available: isOpen(reward.id) }))
  }

  /** Answers whether it was still to be had. */
  grant(rewardId: string): boolean {
    const reward = this.rewards().find(({ id }) => id === rewardId) ?? refuse('not_found', 404)
    // A second claim books nothing and is no error.
    if (!reward.available) return false
    this.book(reward.amount, reward.name, rewardId)
    this.pending.push({ id: rewardId, amount: reward.amount })
    return true
  }
}

/** Balances, rewards and purchases. */
export class GemService {
  private readonly purses = new Map<string, Purse>()

  constructor(
    private readonly functions: FunctionsService,
    catalogue: TotemCatalogue,
  ) {
    this.route('rewards/get', (purse) => ({ rewards: purse.rewards() }))
    // `splice(0)` empties the list as it returns it, so each grant is reported once.
    this.route('rewards/pending', (purse) => ({ rewards: purse.pending.splice(0) }))
    // `claimed` is evaluated first, so the reward looked up after it already shows as unavailable.
    this.route<{ rewardId: string }>('rewards/claim', (purse, { rewardId }) => ({
      claimed: purse.grant(rewardId),
      reward: purse.rewards().find(({ id }) => id === rewardId),
      message: 'Reward claimed',
    }))
    this.route<{ cursor?: string }>('transactions', ({ transactions }, { cursor }) => {
      // The cursor is an offset from the newest. With 45 transactions the pages hold 20, 20 and 5,
      // with cursors '20', '40' and null.
      const end = Number(cursor ?? 0) + HISTORY_PAGE
      const nextCursor = end < transactions.length ? String(end) : null
      return { transactions: transactions.slice(end - HISTORY_PAGE, end), nextCursor }
    })
    this.route<{ totemId: string }>('totems/purchase', (purse, { totemId }) => {
      const { tokenBalance, totemInventory } = purse
      const { name, tokenCost } = catalogue.get(totemId)
      // Buying a totem again costs nothing.
      if (totemInventory.includes(totemId)) return { totemInventory }
      if (tokenBalance < tokenCost) {
        return Response.json({ status: 'insufficient_tokens', tokenBalance }, { status: 400 })
      }
      purse.book(-tokenCost, name)
      totemInventory.push(totemId)
      return { totemInventory }
    })
  }

  of({ uid }: User): Purse {
    // Created at first use, so the welcome coins are booked once per user.
    const purse = this.purses.get(uid) ?? new Purse()
    this.purses.set(uid, purse)
    return purse
  }

  private route<Body>(call: string, handler: (purse: Purse, body: Body) => object): void {
    this.functions.route<Body>(`/user/tokens/${call}`, (user, body) => {
      const purse = this.of(user)
      const reply = handler(purse, body)
      // The balance is read after the handler, so it includes what was just booked. A ready
      // response, such as the refusal for lack of gems, passes unchanged.
      return reply instanceof Response ? reply : { ...reply, tokenBalance: purse.tokenBalance }
    })
  }
}
