import { reactive, watch } from 'vue'
import type { ZuzoMessage } from '../core/records'
import { useFrameRequest } from '../core/useFrameRequest'
import { isActionClip, isClipOf, isTalkClip, type Mascot } from '../mascot/mascotRecord'
import type { ClipPlayer } from './alphaVideoPlayer'
import { createRestCycle, type RestCycle } from './clipChoice'
import { createClipPlayers } from './clipPlayers'
import { createClipSwitch } from './clipSwitch'

/** The next clip is chosen and prepared while this much of the present one is left. */
const LEAD_SECONDS = 0.75
const HURRIED_RATE = 2

/** What the spoken replies have to say about the clips. */
interface Voice {
  syncVoiceWithClip(): void
  nextTalkClip(): string | undefined
  /** Answers whether the clip was the action that closes a reply. */
  closesReply(clip: string): boolean
  resume(): void
  clearVoiceReplies(): void
}

interface Dependencies {
  mascot: () => Mascot | undefined
  thinking: () => boolean
  muted: () => boolean
  sentiment: () => number | undefined
  greets: () => boolean
  onGreetingPlayed: () => void
  voice: () => Voice
}

/** Decides which of the mascot's clips plays. */
export function useClipStage(dependencies: Dependencies) {
  const { mascot, thinking, muted, voice } = dependencies
  let requests: string[] = []
  /** The clips at rest; undefined until there are players, and after they have been removed. */
  let cycle: RestCycle | undefined

  const players = createClipPlayers({
    mascot,
    thinking,
    muted,
    isCurrent: (clip): boolean => clip === currentClip.value,
    onTimeUpdate: handleClipTimeUpdate,
    onEnded: handleClipEnded,
  })
  const switcher = createClipSwitch(players, {
    onLeft: noteGreetingPlayed,
    onShown: () => voice().syncVoiceWithClip(),
    onSettled: catchUp,
  })
  const { currentClip, incomingClip, switchToClip } = switcher

  const currentPlayer = () => players.existing(currentClip.value)
  const isRunning = (clip: string) => clip === currentClip.value && !switcher.isUnderWay()
  /** Such a clip is ended by the voice or by the answer, and not by its own length. */
  const isHeld = (clip: string) => isTalkClip(mascot(), clip) || players.loops(clip)

  function noteGreetingPlayed(clip: string) {
    if (clip === mascot()?.playback.initial) dependencies.onGreetingPlayed()
  }

  function chooseNextClip(ended: string): string {
    const closedReply = voice().closesReply(ended)
    if (thinking()) return mascot()?.playback.think ?? ended
    const resting = () =>
      closedReply ? cycle?.firstStill : cycle?.after(ended, dependencies.sentiment())
    return requests.shift() ?? resting() ?? ended
  }

  function handleClipTimeUpdate(clip: string, { el }: ClipPlayer) {
    const isNearItsEnd = el.duration - el.currentTime <= LEAD_SECONDS
    if (isNearItsEnd && isRunning(clip) && !isHeld(clip)) void switchToClip(chooseNextClip(clip))
  }

  function handleClipEnded(clip: string) {
    if (!isRunning(clip)) return
    noteGreetingPlayed(clip)
    const spoken = isTalkClip(mascot(), clip) ? voice().nextTalkClip() : undefined
    void switchToClip(spoken ?? chooseNextClip(clip))
  }

  /** Plays the current clip on from where it is. */
  function playOn(rate = 1) {
    if (currentPlayer()?.ended() === false) players.playClip(currentClip.value, rate)
  }

  function hurryUnlessHeld() {
    if (!isHeld(currentClip.value)) playOn(HURRIED_RATE)
  }

  /** Whatever happened during a switch was not heard. */
  function catchUp() {
    const isThinkClip = currentClip.value === mascot()?.playback.think
    if (currentPlayer()?.ended()) handleClipEnded(currentClip.value)
    else if (requests.length > 0 || thinking() || isThinkClip) hurryUnlessHeld()
  }

  function requestClip(clip: string) {
    if (!isClipOf(mascot(), clip) || !players.clipPlayer(clip)) return
    requests.push(clip)
    hurryUnlessHeld()
  }

  function playMessageAction({ role, voice: spoken, action = '' }: ZuzoMessage) {
    if (role === 'assistant' && !spoken?.url && isActionClip(mascot(), action)) requestClip(action)
  }

  function dropReplyClips() {
    requests = requests.filter(
      (clip) => !isTalkClip(mascot(), clip) && !isActionClip(mascot(), clip),
    )
  }

  function updateThinkClip() {
    const think = mascot()?.playback.think ?? ''
    const player = thinking() ? players.clipPlayer(think) : players.existing(think)
    if (player) player.el.loop = thinking()
    if (currentClip.value === think) playOn(thinking() ? 1 : HURRIED_RATE)
    else if (thinking()) hurryUnlessHeld()
  }

  function stopPlayback() {
    switcher.abandon()
    requests = []
    voice().clearVoiceReplies()
    players.stopAll()
  }

  function startPlayback(active: Mascot) {
    const { think, initial } = active.playback
    cycle = createRestCycle(active)
    const resting = dependencies.greets() ? initial : cycle.firstStill
    currentClip.value = thinking() ? think : resting
    players.playClip(currentClip.value)
  }

  function restartMascotPlayback() {
    const active = mascot()
    if (!active || !cycle) return
    stopPlayback()
    startPlayback(active)
  }

  function disposeClipPlayers() {
    stopPlayback()
    players.disposeAll()
    cycle = undefined
  }

  function buildClipPlayers() {
    const active = mascot()
    if (!active || cycle || players.elements.size === 0) return
    players.clipPlayer(active.playback.initial)
    startPlayback(active)
    for (const clip of active.playback.still) players.clipPlayer(clip, 'metadata')
  }

  const ensureClipPlayers = useFrameRequest(buildClipPlayers).request

  /** The layers come and go with the mascot and with the screen. */
  function registerClipElement(clip: string, element?: HTMLVideoElement) {
    if (element) {
      players.elements.set(clip, element)
    } else {
      players.elements.delete(clip)
      disposeClipPlayers()
    }
    ensureClipPlayers()
  }

  /** A hidden window may have paused the clips, and draws no frames for a switch. */
  function resumeMascotPlayback() {
    const clip = currentClip.value
    if (!cycle) return ensureClipPlayers()
    const target = switcher.abandon()
    players.stopAll(clip)
    playOn()
    voice().resume()
    if (target && target !== clip) void switchToClip(target)
    else catchUp()
  }

  watch([thinking, () => mascot()?.playback.think], updateThinkClip)
  watch(muted, players.followMuting)

  return reactive({
    currentClip,
    incomingClip,
    /** The current clip's player, while that is a talk clip. */
    talker: () => (isTalkClip(mascot(), currentClip.value) ? currentPlayer() : undefined),
    isReady: () => !!cycle,
    playOn: () => playOn(),
    hurry: () => playOn(HURRIED_RATE),
    registerClipElement,
    requestClip,
    dropReplyClips,
    playMessageAction,
    restartMascotPlayback,
    resumeMascotPlayback,
  })
}

export type ClipStage = ReturnType<typeof useClipStage>
