import { onMounted, ref, watch, type Ref } from 'vue'

export function randomId(prefix: string): string {
  return `${prefix}${Math.floor(Math.random() * 4294967295)}`
}

/** A view keeps the look that its page had when the view was made. */
export function isNight(): boolean {
  return document.body.classList.contains('night')
}

/** Draws on mount and on each new source. The first failure is final and gives the error text. */
export function useDrawing(
  source: () => string,
  draw: (source: string) => void | Promise<void>,
): Ref<string | undefined> {
  const error = ref<string>()

  async function redraw(): Promise<void> {
    if (error.value) return
    try {
      await draw(source())
    } catch (failure) {
      error.value = (failure as Partial<Error> | undefined)?.message || 'Syntax Error'
    }
  }

  onMounted(redraw)
  watch(source, redraw)
  return error
}
