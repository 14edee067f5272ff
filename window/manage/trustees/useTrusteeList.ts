import { isDeliverableAddress } from '@window/kit/forms/emailAddress'
import { computed, ref } from 'vue'

const MAX_TRUSTEES = 5

/** While a row is edited its text is in `draft`, and the list holds "" in its place. */
export function useTrusteeList() {
  const addresses = ref<string[]>([])
  const editedIndex = ref<number>()
  /** Makes each edit a row of its own: only a new field takes the focus. */
  const editCount = ref(0)
  const draft = ref('')

  const typed = computed(() => draft.value.trim())
  const isDraftListed = computed(() =>
    addresses.value.some((address) => address.toLowerCase() === typed.value.toLowerCase()),
  )
  const isDraftAcceptable = computed(
    () => isDeliverableAddress(typed.value) && !isDraftListed.value,
  )
  const isDraftFaulty = computed(() => !!typed.value && !isDraftAcceptable.value)

  /** Keeps the edited row when its text is acceptable, and drops it otherwise. */
  function endEdit() {
    if (editedIndex.value === undefined) return
    addresses.value.splice(editedIndex.value, 1, ...(isDraftAcceptable.value ? [typed.value] : []))
    editedIndex.value = undefined
  }

  /** Where the row at `index` is once the running edit, which may drop a row above it, has ended. */
  function endEditAndFind(index: number): number {
    const movesUp = (editedIndex.value ?? index) < index && !isDraftAcceptable.value
    endEdit()
    return movesUp ? index - 1 : index
  }

  function edit(index: number) {
    const position = endEditAndFind(index)
    draft.value = addresses.value.splice(position, 1, '')[0] ?? ''
    editedIndex.value = position
    editCount.value++
  }

  function add() {
    endEdit()
    edit(addresses.value.length)
  }

  function remove(index: number) {
    if (index === editedIndex.value) editedIndex.value = undefined
    addresses.value.splice(endEditAndFind(index), 1)
  }

  function confirmEdit() {
    if (!isDraftFaulty.value) endEdit()
  }

  return {
    addresses,
    editedIndex,
    editCount,
    draft,
    isDraftFaulty,
    isDraftListed,
    isFull: computed(() => addresses.value.length >= MAX_TRUSTEES),
    isComplete: computed(() => editedIndex.value === undefined || isDraftAcceptable.value),
    add,
    edit,
    remove,
    confirmEdit,
  }
}
