/*
 * Queues voice replies and ties the audio of each to the talk clips on the stage. Queueing
 * requests a reply's first clip if no other reply is current; the sync step starts the audio once
 * a talk clip is on stage, and from then on audio events halt and release that clip. The choice of
 * the next clip also falls here: another talk clip, the reply's action, or the first clip of the
 * next reply. Muting clears the queue and the current reply.
 */
import { computed, reactive, watch } from 'vue'
import type { ClipStage } from '../clips/useClipStage'
import type { ZuzoMessage } from '../core/records'
import { isActionClip, type Mascot } from '../mascot/mascotRecord'
import { chooseTalkModes } from './talkModes'

/**
 * One reply on its way through the queue. `started` keeps the audio from being started twice,
 * `videoStarted` keeps the clip from being rewound again after a stall, and `ended` marks a reply
 * whose voice is over but which stays current until the next clip is asked for.
 */
interface VoiceReplyItem {
  id: string
  url: string
  /** The talk clips still to play. */
  modes: string[]
  action: string | undefined
  started?: boolean
  videoStarted?: boolean
  audioPlaying?: boolean
  ended?: boolean
}

interface Dependencies {
  mascot: () => Mascot | undefined
  muted: () => boolean
  clips: ClipStage
}

function webAddress(text = ''): string | undefined {
  // A relative address is resolved against the page's origin, and schemes other than http and
  // https are refused. `URL.parse` gives null on bad input instead of throwing.
  const url = text ? URL.parse(text, location.origin) : null
  return url && /^https?:$/.test(url.protocol) ? url.href : undefined
}

/** Speaks replies one after another. A talk clip moves only while the voice sounds. */
export function useSpeech({ mascot, muted, clips }: Dependencies) {
  /** The messages whose voice is queued or playing. */
  const voicedIds = reactive(new Set<string>())
  let waiting: VoiceReplyItem[] = []
  let current: { item: VoiceReplyItem; audio: HTMLAudioElement; heard: AbortController } | undefined
  let pendingActionClip: string | undefined

  function hurryTalkClip() {
    if (clips.talker()) clips.hurry()
  }

  function endVoiceReply(item: VoiceReplyItem) {
    // A rejected play can arrive late, when another reply is current, and must not end that one.
    if (item !== current?.item) return
    Object.assign(item, { ended: true, audioPlaying: false, modes: [] })
    hurryTalkClip()
  }

  function listenTo(audio: HTMLAudioElement, item: VoiceReplyItem, signal: AbortSignal) {
    const on = (event: string, handler: () => void) =>
      audio.addEventListener(event, handler, { signal })
    const fallSilent = () => {
      item.audioPlaying = false
      // A sound that reaches its end also raises a pause event. The clip should then run out, not
      // freeze, so an ended sound does not halt it.
      if (!audio.ended && !item.ended) clips.talker()?.pause()
    }
    on('ended', () => endVoiceReply(item))
    on('error', () => endVoiceReply(item))
    on('pause', fallSilent)
    on('waiting', fallSilent)
    on('playing', () => {
      item.audioPlaying = true
      const talker = clips.talker()
      if (!talker || item.ended) return
      // The first sound rewinds the clip so that voice and mouth begin together; after a stall the
      // clip goes on from where it stood.
      if (!item.videoStarted) void talker.rewind()
      item.videoStarted = true
      clips.playOn()
    })
  }

  /** Answers the reply's first talk clip. */
  function startNextVoiceReply(): string | undefined {
    // While a reply is current nothing leaves the queue, so voices do not overlap.
    const item = current ? undefined : waiting.shift()
    if (!item) return undefined
    current = { item, audio: new Audio(item.url), heard: new AbortController() }
    listenTo(current.audio, item, current.heard.signal)
    return item.modes.shift()
  }

  function requestNextVoiceReply() {
    const clip = startNextVoiceReply()
    if (clip) clips.requestClip(clip)
  }

  function disposeCurrent() {
    if (!current) return
    const { item, audio, heard } = current
    current = undefined
    voicedIds.delete(item.id)
    // The listeners go before the source is taken away, so events from emptying the element cannot
    // touch the clip.
    heard.abort()
    audio.removeAttribute('src')
    audio.load()
  }

  function queueVoiceReply({ id, role, voice, action = '' }: ZuzoMessage, forced = false) {
    if ((muted() && !forced) || role !== 'assistant' || !clips.isReady()) return
    const url = webAddress(voice?.url)
    const modes = chooseTalkModes(mascot()?.playback.talk ?? [], voice?.durationSeconds)
    // A reply without talk clips is dropped as well, because only a talk clip on stage gets the
    // audio started. A message already queued or playing is not queued twice.
    if (!url || modes.length === 0 || voicedIds.has(id)) return
    waiting.push({ id, url, modes, action: isActionClip(mascot(), action) ? action : undefined })
    voicedIds.add(id)
    requestNextVoiceReply()
  }

  function syncVoiceWithClip() {
    const talker = clips.talker()
    if (!talker) return
    // With nothing left to say, the mouth must not go on moving for long.
    if (!current || current.item.ended) return hurryTalkClip()
    const { item, audio } = current
    // The clip stands still until the audio reports that it is playing.
    if (!item.audioPlaying) talker.pause()
    if (item.started) return
    // Set before playing, so a further sync during the start does not rewind the clip and play
    // again.
    item.started = true
    void talker.rewind()
    audio.play().catch(() => endVoiceReply(item))
  }

  function nextTalkClip(): string | undefined {
    // Read before the disposal below, which clears `current`, so that the reply's action is still
    // at hand.
    const item = current?.item
    if (item && !item.ended) return item.modes.shift() ?? clips.currentClip
    disposeCurrent()
    pendingActionClip = item?.action
    // With an action pending, the next reply stays in the queue until `closesReply` is called with
    // that clip.
    return pendingActionClip ?? startNextVoiceReply()
  }

  function closesReply(clip: string): boolean {
    if (clip !== pendingActionClip) return false
    pendingActionClip = undefined
    requestNextVoiceReply()
    return true
  }

  function resume() {
    syncVoiceWithClip()
    // Calling play takes the element out of its paused state at once, so a voice that the sync has
    // just started is not played a second time; only one that was halted goes on.
    if (!current?.item.started || current.item.ended || !current.audio.paused) return
    const { item, audio } = current
    audio.play().catch(() => endVoiceReply(item))
  }

  function clearVoiceReplies() {
    // Disposal comes first so that no audio event can pause the talk clip again after it has been
    // hurried below.
    disposeCurrent()
    waiting = []
    voicedIds.clear()
    pendingActionClip = undefined
    clips.dropReplyClips()
    hurryTalkClip()
  }

  watch(muted, (isMuted) => isMuted && clearVoiceReplies())

  return reactive({
    voicedIds,
    speaking: computed(() => voicedIds.size > 0),
    queueVoiceReply,
    /** Also while muted. */
    readReplyAloud: (message: ZuzoMessage) => queueVoiceReply(message, true),
    syncVoiceWithClip,
    nextTalkClip,
    closesReply,
    resume,
    clearVoiceReplies,
  })
}

export type Speech = ReturnType<typeof useSpeech>
