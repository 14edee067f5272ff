import { t } from '@window/services/i18n'
import { HttpError } from '@window/services/remote/http'
import { computed, reactive, ref, shallowRef } from 'vue'
import { responseOf } from '../conversation/errorTexts'
import { fieldsOf } from '../core/checks'
import type { Scope } from '../core/scope'
import type { Totem } from '../totems/totem'
import { requestPurchase } from './gemsClient'
import type { Wallet } from './useWallet'

interface Offer {
  totem: Totem
  /** The list's entry at which the popover hangs. */
  entry: HTMLElement
  onBought: () => void
}

/** By totem, as long as the service has not told how a purchase ended. */
const openOperations = new Map<string, string>()

/** Buying a totem with gems. Only the service's new inventory makes it the user's. */
export function usePurchase(scope: Scope, wallet: Wallet) {
  const offer = shallowRef<Offer>()
  const purchasing = ref(false)
  /** The totem is the user's by now, and another press puts it into the room. */
  const bought = ref(false)
  const errorText = ref('')

  const price = () => (bought.value ? 0 : (offer.value?.totem.tokenCost ?? 0))
  const tooDear = computed(() => wallet.balance !== undefined && wallet.balance < price())

  function open(next?: Offer) {
    offer.value = next
    bought.value = false
    errorText.value = ''
  }

  function take({ onBought }: Offer) {
    open()
    onBought()
  }

  function explain(error: unknown) {
    const body = fieldsOf(error instanceof HttpError ? error.body : undefined)
    if (body.status !== 'insufficient_tokens') return t('zuzo.totems.purchaseError')
    wallet.takeBalance(body)
    return t('zuzo.totems.purchaseInsufficientTokens')
  }

  async function purchaseTotem() {
    const accepted = offer.value
    if (!accepted || purchasing.value) return
    if (bought.value) return take(accepted)
    const isCurrent = scope.drive.capture()
    purchasing.value = true
    errorText.value = ''
    const { id } = accepted.totem
    const operationId = openOperations.get(id) ?? crypto.randomUUID()
    openOperations.set(id, operationId)
    try {
      const reply = await requestPurchase(id, operationId)
      openOperations.delete(id)
      if (!isCurrent()) return
      wallet.takeHoldings(reply)
      if (offer.value !== accepted) return
      // The browser asks for a photo only within seconds of a press.
      bought.value = !!accepted.totem.photoTotem && !navigator.userActivation.isActive
      if (!bought.value) take(accepted)
    } catch (error) {
      const status = responseOf(error)?.status ?? 500
      if (status < 500) openOperations.delete(id)
      if (isCurrent() && offer.value === accepted) errorText.value = explain(error)
    } finally {
      purchasing.value = false
    }
  }

  return reactive({
    offer,
    purchasing,
    bought,
    errorText,
    tooDear,
    affordable: computed(() => wallet.balance !== undefined && !tooDear.value),
    open,
    close: () => open(),
    purchaseTotem,
  })
}

export type Purchase = ReturnType<typeof usePurchase>
