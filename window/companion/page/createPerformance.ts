/*
 * Joins the mascot's clips and its voice, which need each other. Both read the same mascot and
 * mute state through getters, so a change of either reaches them without a rebuild.
 */
import { useClipStage } from '../clips/useClipStage'
import type { Greeting } from '../clips/useGreeting'
import type { ZuzoLiveSession } from '../conversation/useLiveSession'
import type { Mascots } from '../mascot/useMascots'
import { useMute } from '../speech/useMute'
import { useSpeech, type Speech } from '../speech/useSpeech'

interface Dependencies {
  mascots: Mascots
  greeting: Greeting
  live: ZuzoLiveSession
  reactions: { playingOut: boolean }
  layout: { chatOpen: boolean }
}

/** What the mascot does on the stage: its clips and its voice. */
export function createPerformance({ mascots, greeting, live, reactions, layout }: Dependencies) {
  const mute = useMute(() => layout.chatOpen)
  const performer = { mascot: () => mascots.active, muted: () => mute.muted }
  const clips = useClipStage({
    ...performer,
    // The thinking clip waits until a reaction has played out, even if the companion is already
    // working.
    thinking: () => live.working && !reactions.playingOut,
    sentiment: () => live.conversationMetadata?.sentiment,
    greets: () => greeting.conversationPhase === 'new',
    onGreetingPlayed: greeting.noteGreetingPlayed,
    // speech is built from clips on the next statement, so the clip stage may call this only
    // later.
    voice: () => speech,
  })
  const speech: Speech = useSpeech({ ...performer, clips })

  return { mute, clips, speech }
}
