import { until } from '@vueuse/core'
import { keepKeysFor } from '@window/kit/dialogs/keptKeys'
import { locked } from '@window/services/lock'
import { nextTick, reactive, shallowReactive, type Component } from 'vue'
import type { DialogArguments, DialogName, GlobalDialog } from './globalDialogs'

interface DialogInstance {
  open?(...values: unknown[]): unknown
  close?(): void
  reloadDialog?(): void
}

export type DialogManager = ReturnType<typeof createDialogManager>

/** Loads, mounts and opens the global dialogs. `DialogOutlet` renders them. */
export function createDialogManager(
  table: Record<DialogName, GlobalDialog>,
  onFailure: (error: unknown) => void,
) {
  const loaded = new Map<DialogName, Component>()
  const mounted = shallowReactive(new Map<DialogName, Component>())
  const shown = reactive(new Set<DialogName>())
  const instances = new Map<DialogName, DialogInstance | null>()

  async function load(name: DialogName): Promise<Component> {
    const component = loaded.get(name) ?? (await table[name].load()).default
    loaded.set(name, component)
    return component
  }

  /**
   * What is asked for while the window is locked waits for the rest of the journal. A dialog whose
   * code is loaded is there before the next key.
   */
  async function mount(name: DialogName): Promise<void> {
    await until(locked).toBe(false)
    if (!mounted.has(name)) {
      const loading = load(name)
      // Nobody has asked for one that shows itself.
      mounted.set(name, await (table[name].opens === 'itself' ? loading : keepKeysFor(loading)))
    }
    await nextTick()
  }

  /** A "method" dialog counts as shown from this call on, while its code may still be loading. */
  async function open<Name extends DialogName>(
    name: Name,
    ...values: DialogArguments[Name]
  ): Promise<void> {
    const { opens } = table[name]
    if (opens === 'method') shown.add(name)
    try {
      await mount(name)
      if (opens === 'model') shown.add(name)
      if (opens !== 'method') return
      const dialog = instances.get(name)
      // One whose set-up threw offers nothing, and would never report that it has closed.
      if (dialog?.open) await dialog.open(...values)
      else hide(name)
    } catch (error) {
      onFailure(error)
      hide(name)
    }
  }

  /** The mounted dialog, once an opening that is under way has reached it. */
  async function instance(name: DialogName): Promise<DialogInstance | null | undefined> {
    if (shown.has(name)) await mount(name)
    return instances.get(name)
  }

  async function close(name: DialogName): Promise<void> {
    const dialog = await instance(name)
    dialog?.close?.()
  }

  function hide(name: DialogName): void {
    shown.delete(name)
    if (table[name].opens === 'method') mounted.delete(name)
  }

  function closeAll(): void {
    shown.clear()
    mounted.clear()
  }

  async function mountSelfOpening(): Promise<void> {
    const names = (Object.keys(table) as DialogName[]).filter(
      (name) => table[name].opens === 'itself',
    )
    await Promise.all(names.map((name) => open(name)))
  }

  return {
    table,
    mounted,
    load,
    open,
    close,
    hide,
    closeAll,
    instance,
    mountSelfOpening,
    isShown: (name: DialogName) => shown.has(name),
    setInstance: (name: DialogName, dialog: unknown) =>
      instances.set(name, dialog as DialogInstance | null),
  }
}
