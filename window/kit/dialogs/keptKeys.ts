import { useEventListener } from '@vueuse/core'

/** A field that holds what is typed until the dialog can take it. */
const PASSING = '[data-passing]'

function drop(event: KeyboardEvent): void {
  if (event.target instanceof Element && event.target.matches(PASSING)) return
  event.preventDefault()
  event.stopImmediatePropagation()
}

/** What is pressed while a dialog loads is meant for it, and would act on what lies behind. */
export async function keepKeysFor<Loaded>(loading: Promise<Loaded>): Promise<Loaded> {
  const stop = useEventListener('keydown', drop, { capture: true })
  return loading.finally(stop)
}
