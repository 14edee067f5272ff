/*
 * Follows the purchase of a photo totem over two presses: the first one buys it, and the second
 * one hands it over without paying again.
 */
import { expect, test, vi } from 'vitest'
import { createScope } from '../core/scope'
import { sampleTotem } from '../totems/testing/sampleTotem'
import { requestPurchase } from './gemsClient'
import { usePurchase } from './usePurchase'
import { useWallet } from './useWallet'

vi.mock('@window/services/i18n', () => ({ t: String }))
vi.mock('./gemsClient', () => ({
  requestPurchase: vi.fn(async () => ({ tokenBalance: 0, totemInventory: ['frame'] })),
}))

test('a frame whose purchase outlasts the press asks for its photo at the next one', async () => {
  // An inactive user activation stands for a purchase that took longer than the press remains
  // valid.
  vi.stubGlobal('navigator', { userActivation: { isActive: false } })
  const wallet = useWallet()
  wallet.takeBalance({ tokenBalance: 30 })
  const purchase = usePurchase(createScope(), wallet)
  const onBought = vi.fn()
  const totem = sampleTotem({ id: 'frame', tokenCost: 30, photoTotem: {} })
  purchase.open({ totem, entry: {} as HTMLElement, onBought })

  await purchase.purchaseTotem()
  expect(onBought).not.toHaveBeenCalled()
  // The balance is 0 by now, yet the totem is affordable because a bought one has a price of 0.
  expect(purchase).toMatchObject({ bought: true, affordable: true })
  await purchase.purchaseTotem()
  expect(onBought).toHaveBeenCalledOnce()
  expect(purchase.offer).toBeUndefined()
  // The second press ran the callback without another request.
  expect(requestPurchase).toHaveBeenCalledOnce()
})
