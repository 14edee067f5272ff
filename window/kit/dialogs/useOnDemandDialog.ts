import { h, nextTick, shallowRef, type Component, type FunctionalComponent } from 'vue'
import { keepKeysFor } from './keptKeys'

type Openable = new (...args: never[]) => { open(...args: never[]): unknown }

export type OpenDialog = <Dialog extends Openable>(
  load: () => Promise<{ default: Dialog }>,
  ...args: Parameters<InstanceType<Dialog>['open']>
) => Promise<void>

/**
 * Mounts a dialog afresh for each opening, calls its `open`, and removes it when it emits
 * `update:show` false. The owner renders `OnDemandDialog` somewhere in its template.
 */
export function useOnDemandDialog() {
  const mounted = shallowRef<{ component: Openable; key: symbol }>()
  const instance = shallowRef<InstanceType<Openable>>()

  const openDialog: OpenDialog = async (load, ...args) => {
    const opening = { component: (await keepKeysFor(load())).default, key: Symbol() }
    mounted.value = opening
    await nextTick()
    if (mounted.value === opening) await instance.value?.open(...args)
  }

  function removeWhenGone(shown: boolean) {
    if (!shown) mounted.value = undefined
  }

  const OnDemandDialog: FunctionalComponent = () =>
    mounted.value &&
    h(mounted.value.component as Component, {
      key: mounted.value.key,
      ref: instance,
      'onUpdate:show': removeWhenGone,
    })

  return { openDialog, OnDemandDialog }
}
