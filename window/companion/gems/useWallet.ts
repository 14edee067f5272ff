/*
 * Keeps the gem balance and the ids of bought totems, which change only by taking over a reply or
 * by `clear`. An `undefined` balance means that none is known yet, which differs from a balance of
 * 0.
 */
import { reactive, ref, shallowRef } from 'vue'
import { listOf, textOf, wholeNumber, type Fields } from '../core/checks'
import type { Totem } from '../totems/totem'

/** The user's gems and bought totems, as the service last told them. */
export function useWallet() {
  const balance = ref<number>()
  const inventory = shallowRef<string[]>([])

  function takeBalance(reply: Fields) {
    // A reply without a usable balance leaves the known one in place.
    balance.value = wholeNumber(reply.tokenBalance, -Infinity) ?? balance.value
  }

  function takeHoldings(reply: Fields) {
    takeBalance(reply)
    inventory.value = listOf(reply.totemInventory).flatMap((id) => textOf(id) ?? [])
  }

  function clear() {
    balance.value = undefined
    inventory.value = []
  }

  // A totem that costs nothing counts as owned without being in the inventory.
  const isTotemOwned = ({ id, tokenCost }: Totem) => tokenCost <= 0 || inventory.value.includes(id)

  return reactive({ balance, inventory, takeBalance, takeHoldings, isTotemOwned, clear })
}

export type Wallet = ReturnType<typeof useWallet>
