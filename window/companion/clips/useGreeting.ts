/*
 * Holds how far the mascot's greeting has come for one user, and tells listeners through
 * phaseBegan when a new phase starts. A phase is reported from outside, and noting that the
 * greeting was played settles it and stores a mark under the uid. With that mark, a later report
 * of 'new' counts as 'existing', until a reset forces 'new' without asking the mark.
 */
import { hasPlayedZuzoHello, markZuzoHelloPlayed } from '@window/accounts/identity/zuzoFlags'
import { reactive, ref } from 'vue'
import type { CompanionEvents, ConversationPhase } from '../core/events'

/** The mascot greets each user once, and again after a reset. */
export function useGreeting(user: { uid: string }, events: CompanionEvents) {
  const conversationPhase = ref<ConversationPhase>('pending')
  /** No greeting is due any more. Rewards wait for this. */
  const settled = ref(false)

  function setConversationPhase(reached: ConversationPhase) {
    const phase = reached === 'new' && hasPlayedZuzoHello(user.uid) ? 'existing' : reached
    const previous = conversationPhase.value
    // Repeated reports of one phase stop here, so they neither emit again nor undo a settled
    // greeting.
    if (phase === previous) return
    conversationPhase.value = phase
    settled.value = phase === 'existing'
    // Going straight from 'pending' to 'existing' stays silent, since no greeting is due; going
    // from 'new' to 'existing' does emit.
    if (previous !== 'pending' || phase !== 'existing') events.emit('phaseBegan')
  }

  function noteGreetingPlayed() {
    if (settled.value) return
    settled.value = true
    markZuzoHelloPlayed(user.uid)
  }

  function resetGreeting() {
    conversationPhase.value = 'new'
    settled.value = false
    events.emit('phaseBegan')
  }

  return reactive({
    conversationPhase,
    settled,
    setConversationPhase,
    noteGreetingPlayed,
    resetGreeting,
  })
}

export type Greeting = ReturnType<typeof useGreeting>
