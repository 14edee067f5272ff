import { t } from '@window/services/i18n'
import mitt from 'mitt'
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
import { useActivity } from '../chatColumn/useActivity'
import { useStageLayout } from '../stage/useStageLayout'
import { useWeather } from '../weather/useWeather'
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
  const draft = useDraft(scope)
  const weather = useWeather(drive)

  const mascotName = (): string => t('zuzo.name')
  const reactionMessageText: (key: string) => string = () => ''
  const activity = useActivity(live, mascotName)

  const layout = useStageLayout(events, () => ({
    stageFloor: 0.15,
    sectionCount: 5,

    mascotFloor: undefined,
    bottomInset: 0,
  }))

  const conversation = useConversation({
    scope,
    events,
    drive,
    live,
    previews,
    buildContext: weather.buildConversationContext,
    loadUser: (isCurrent): Promise<unknown> => Promise.all([loadUserClouds(isCurrent)]),
  })
  const talk = { scope, events, drive, conversation, live, previews, draft }
  const reset = useReset(talk)
  const reactions = useReactions({ ...talk, canReact: () => gates.canReact })
  const sending = useSending({
    ...talk,
    sendSound: useSound('/companion/sounds/send.ogg'),
    canSend: () => gates.canSend,
    wantsVoice: (): boolean => true,
  })

  const gates: Gates = useGates({
    ...talk,
    doing: () => ({
      loading: false,
      sending: sending.sending,
      sendHoldsComposer: sending.holdsComposer,
      reacting: reactions.reacting,
      resetting: reset.resetting,
      reporting: reset.reporting,
      recording: false,
      cameraOpen: false,
      takingPhoto: false,
      speaking: false,
    }),
  })

  return {
    ...talk,
    weather,
    mascotName,
    reactionMessageText,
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
