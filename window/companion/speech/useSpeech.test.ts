/*
 * Runs replies through the speech queue with a fake audio element and a fake clip stage, and
 * checks that voice and mouth follow each other. The stage keeps its last command as one word and
 * counts the clip requests. Nothing advances by itself: the tests dispatch audio events on the
 * newest sound and call the speech methods in the order they want to examine.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick, ref } from 'vue'
import type { ClipStage } from '../clips/useClipStage'
import type { ZuzoMessage } from '../core/records'
import { testMascot } from '../mascot/testing/testMascot'
import { useSpeech } from './useSpeech'

let sounds: Sound[] = []

class Sound extends EventTarget {
  /**
   * Has to return a promise, because the speech code chains a catch onto it.
   */
  play = vi.fn(async () => {})
  removeAttribute = vi.fn()
  load = vi.fn()
  constructor(readonly src: string) {
    super()
    sounds.push(this)
  }
}

vi.stubGlobal('Audio', Sound)
vi.stubGlobal('location', { origin: 'https://page.invalid' })
// The list is emptied so that counts and the newest sound belong to the running test.
beforeEach(() => void (sounds = []))

const hear = (event: string) => sounds.at(-1)?.dispatchEvent(new Event(event))

function setUp() {
  const muted = ref(false)
  const talkClip = { state: 'playing', requests: 0 }
  const clips = {
    currentClip: 'talk',
    isReady: () => true,
    talker: () => ({ pause: () => (talkClip.state = 'paused'), rewind: () => {} }),
    playOn: () => (talkClip.state = 'playing'),
    hurry: () => (talkClip.state = 'hurried'),
    requestClip: () => talkClip.requests++,
    dropReplyClips: () => {},
  } as unknown as ClipStage
  const speech = useSpeech({ mascot: () => testMascot, muted: () => muted.value, clips })
  const reply = (url: string, action?: string) => {
    const message = { id: url, role: 'assistant', action, voice: { url, durationSeconds: 1 } }
    speech.queueVoiceReply(message as ZuzoMessage)
  }
  return { speech, reply, muted, talkClip }
}

test('the mouth moves only while the voice sounds, and for as long', () => {
  const { speech, reply, talkClip } = setUp()
  reply('/one')
  speech.syncVoiceWithClip()
  expect(talkClip.state).toBe('paused')
  hear('playing')
  expect(talkClip.state).toBe('playing')
  // A voice of one second needs a single clip, which was taken when the reply started, so the clip
  // on stage is repeated.
  expect(speech.nextTalkClip()).toBe('talk')
  hear('waiting')
  expect(talkClip.state).toBe('paused')
})

test('a sound that breaks off lets the paused clip run out', () => {
  const { speech, reply, talkClip } = setUp()
  reply('/one')
  speech.syncVoiceWithClip()
  hear('error')
  expect(talkClip.state).toBe('hurried')
  expect(speech.nextTalkClip()).toBeUndefined()
  expect(speech.speaking).toBe(false)
})

test('a second reply waits for the first and its action', () => {
  const { speech, reply, talkClip } = setUp()
  reply('/one', 'dance')
  // A file address is refused, so this reply takes no place in the queue between the other two.
  reply('file:///refused')
  reply('/two')
  hear('ended')
  expect(speech.nextTalkClip()).toBe('dance')
  // The action comes first: the second sound is not even created until the action clip is closed.
  expect(sounds).toHaveLength(1)
  speech.closesReply('dance')
  expect(sounds.at(-1)?.src).toBe('https://page.invalid/two')
  // One request came from the first reply and one from closing the action; queueing the second
  // reply requested nothing.
  expect(talkClip.requests).toBe(2)
})

test('muting ends every reply, and frees a clip that was waiting for its voice', async () => {
  const { speech, reply, muted, talkClip } = setUp()
  reply('/one')
  reply('/two')
  speech.syncVoiceWithClip()
  muted.value = true
  // The watcher that clears the replies runs a tick after the change. The third reply is then
  // refused by the muted check itself.
  await nextTick()
  reply('/three')
  expect(speech.speaking).toBe(false)
  expect(sounds[0]?.removeAttribute).toHaveBeenCalledWith('src')
  expect(talkClip.state).toBe('hurried')
})
