/*
 * Wires the whole companion page together and returns its modules as one object. The session,
 * drive and draft come first, then the mascots and the room, then the conversation and what acts
 * on it, and last the gates, which sum up what the others are doing. Because some modules need
 * answers from later ones, control also runs backwards through getters: sending asks the gates
 * whether it may send, while the gates read whether a send is under way. Such getters must not be
 * called while this function is still building, as the constants they read do not exist yet.
 */
import mitt from 'mitt'
import { useBooks } from '../books/useBooks'
import { useCamera } from '../capture/useCamera'
import { useRecorder } from '../capture/useRecorder'
import { useGreeting } from '../clips/useGreeting'
import { keptDrafts } from '../composer/keptDrafts'
import { useDraft } from '../composer/useDraft'
import { useReactions } from '../composer/useReactions'
import { useSending } from '../composer/useSending'
import { createSentPreviews } from '../conversation/sentPreviews'
import { useConversation } from '../conversation/useConversation'
import { useLiveSession } from '../conversation/useLiveSession'
import { loadUserClouds } from '../conversation/userClouds'
import { useReset } from '../conversation/useReset'
import type { CompanionEvents } from '../core/events'
import { createScope } from '../core/scope'
import { useDrive } from '../core/useDrive'
import { useSound } from '../core/useSound'
import { useActivity } from '../mascot/useActivity'
import { useMascotPicker } from '../mascot/useMascotPicker'
import { useMascots } from '../mascot/useMascots'
import { useStageLayout } from '../stage/useStageLayout'
import { useWeather } from '../weather/useWeather'
import { createFurnishing } from './createFurnishing'
import { createPerformance } from './createPerformance'
import { useGates, type Gates } from './gates'
import { useReplySound } from './useReplySound'

/**
 * Builds the page's modules, each from those above it. A module that has to know something of a
 * later one is given a getter; one that has to tell something emits an event (see `wireEvents`).
 * Each releases what it holds when the page's effect scope ends.
 */
export function createCompanion() {
  const scope = createScope()
  const events: CompanionEvents = mitt()

  const drive = useDrive()
  const live = useLiveSession(events)
  const previews = createSentPreviews()
  // The draft receives the kept drafts from outside, so it must be built after the drive it is
  // given as well.
  const draft = useDraft(scope, keptDrafts(), drive)
  const weather = useWeather(drive)

  const mascots = useMascots(events)
  const books = useBooks(drive)
  const greeting = useGreeting(drive, events)
  const activity = useActivity(live, mascots.name)

  const furnishing = createFurnishing({
    scope,
    drive,
    mascots,
    books,
    greeting,
    // layout is declared further down, so calling this during createFurnishing would throw a
    // ReferenceError. The return type is written out because layout in turn depends on the
    // furnishing.
    preview: (): HTMLElement | undefined => layout.elements.preview,
  })
  const { totems, preferences } = furnishing

  // Passed as a function so that the layout reads current values: the floor is undefined until a
  // mascot is active, and the inset starts at 0 until it has been measured.
  const layout = useStageLayout(events, () => ({
    stageFloor: totems.stageFloor,
    sectionCount: totems.sectionCount,
    mascotFloor: mascots.active?.floor,
    bottomInset: mascots.bottomInset,
  }))

  const conversation = useConversation({
    scope,
    events,
    drive,
    live,
    previews,
    buildContext: weather.buildConversationContext,
    // Clouds and preferences load side by side, and the result rejects as soon as one of them
    // does.
    loadUser: (isCurrent): Promise<unknown> =>
      Promise.all([loadUserClouds(isCurrent), preferences.loadZuzoPreference()]),
  })
  // The common set of modules that reset, reactions, sending, the picker and the gates share. It
  // is also spread into the returned object, so a module added here becomes visible to the page.
  const talk = { scope, events, drive, conversation, live, previews, draft }
  const reset = useReset(talk)
  // Reads the gate at the moment of the reaction; gates is assigned only further down.
  const reactions = useReactions({ ...talk, canReact: () => gates.canReact })
  const { mute, clips, speech } = createPerformance({ mascots, greeting, live, reactions, layout })
  const sending = useSending({
    ...talk,
    sendSound: useSound('/companion/sounds/send.ogg'),
    canSend: () => gates.canSend,
    // Asked afresh through a getter, so muting takes effect without rebuilding the sending module.
    wantsVoice: () => !mute.muted,
  })
  const camera = useCamera(draft, events)
  const recorder = useRecorder({ draft, sending, canRecord: () => gates.canRecord })
  // Comes after reset and preferences, because a change of mascot saves the choice and then clears
  // the conversation.
  const picker = useMascotPicker({ ...talk, mascots, books, greeting, reset, preferences })

  // The stated type spares TypeScript from inferring in a circle, since sending reads the gates
  // and the gates read sending.
  const gates: Gates = useGates({
    ...talk,
    // Runs inside a computed value in useGates, so what it reads here is tracked. A recording
    // counts until it has finished stopping, which keeps the message from being sent before then.
    doing: () => ({
      loading: mascots.loading || preferences.loading,
      sending: sending.sending,
      sendHoldsAttachments: sending.holdsAttachments,
      reacting: reactions.reacting,
      resetting: reset.resetting,
      reporting: reset.reporting,
      recording: recorder.recording || recorder.stopping,
      cameraOpen: camera.open,
      takingPhoto: camera.working,
      speaking: speech.speaking,
    }),
  })

  // Companion is inferred from this object, so a module left out here is also missing from the
  // type that components see.
  return {
    ...talk,
    ...furnishing,
    weather,
    mascots,
    mascotName: mascots.name,
    reactionMessageText: mascots.reactionMessageText,
    books,
    picker,
    greeting,
    mute,
    clips,
    speech,
    camera,
    recorder,
    activity,
    layout,
    reset,
    reactions,
    sending,
    gates,
    replySound: useReplySound(),
  }
}

export type Companion = ReturnType<typeof createCompanion>
