import { ref } from 'vue'

/** What is typed between the request for the editor and its screen. Null while no editor is awaited. */
export const typedAhead = ref<string | null>(null)

export function takeTypedAhead(): string {
  const text = typedAhead.value ?? ''
  typedAhead.value = null
  return text
}
