/*
 * Runs the real live session on the fake database and checks what the user would notice: which
 * replies are announced, how items are ordered, when the companion counts as working and how
 * waiting ends. The tests write snapshots of the messages, reactions and metadata as the service
 * would, and move fake timers where time matters. The order of the writes is part of each case,
 * since the first snapshot of the messages sets what is history.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { TOKEN_LIMIT } from './errorTexts'
import { openFakeSession } from './testing/fakeDatabase'

const voice = { url: 'https://example.com/voice.ogg' }
const overLimit = { role: 'user', status: 'error', error: TOKEN_LIMIT }

// Puts the real timers back even when a test fails halfway.
afterEach(() => void vi.useRealTimers())

test('the first snapshot is history, and each later reply is announced once', () => {
  const { live, write, payloadsOf } = openFakeSession()
  // 'a' has no role and counts as the companion's. Its voice is history too, so it must not be
  // played.
  const history = { a: { text: 'Old', voice }, refused: overLimit }
  write('messages', history)
  expect(live.visibleMessages.map(({ id }) => id)).toEqual(['a', 'refused'])

  // The reply comes first, its voice with the next snapshot, and the third repeats the second. So
  // the reply and the voice are each told once, and the chat is asked to open once.
  write('messages', { ...history, b: { text: 'New' } })
  write('messages', { ...history, b: { text: 'New', voice } })
  write('messages', { ...history, b: { text: 'New', voice } })
  expect(payloadsOf('replyArrived')).toMatchObject([{ id: 'b' }])
  expect(payloadsOf('voiceArrived')).toMatchObject([{ id: 'b' }])
  expect(payloadsOf('repliesAnnounced')).toEqual([{ opensChat: true }])
})

test('the answer to a reaction is not spoken and leaves the chat closed', () => {
  const { live, write, payloadsOf } = openFakeSession()
  // Even an empty snapshot sets the baseline. Without it, the answer below would be taken for
  // history and nothing would be announced.
  write('messages', null)
  // Marks the id 'agent_hug' as handled before the answer exists, so the voice that comes later is
  // already known.
  live.silenceAnswerTo('hug')
  const hug = { role: 'user', type: 'reaction', reaction: 'hug' }
  write('messages', { hug, agent_hug: { text: 'Aww' } })
  write('messages', { hug, agent_hug: { text: 'Aww', voice } })
  expect(payloadsOf('voiceArrived')).toEqual([])
  expect(payloadsOf('repliesAnnounced')).toEqual([{ opensChat: false }])
})

test('items are listed by time, then id, without the reactions of other sessions', () => {
  const { live, write } = openFakeSession()
  write('metadata', { sessionVersion: 2 })
  // 'x' and 'z' share the time 5 and are ordered by id; the reaction at 9 follows, and the date of
  // 'y' is far later than these few milliseconds.
  write('messages', { z: { createdAt: 5 }, y: { createdAt: '2026-01-01' }, x: { createdAt: 5 } })
  write('reactions', { old: { sessionVersion: 1 }, new: { sessionVersion: 2, createdAt: 9 } })
  expect(live.visibleMessages.map(({ id }) => id)).toEqual(['x', 'z', 'reaction_new', 'y'])
})

// Neither a missing version nor 0 counts as a session that could have been reset, so the first
// real version is no news.
test.each([
  [undefined, []],
  [0, []],
  ['one', ['A session was reset.']],
])('a new session version after %j shows %j', (sessionVersion, shown) => {
  const { live, write, notices } = openFakeSession()
  write('metadata', { sessionVersion })
  write('messages', { a: {} })
  write('metadata', { sessionVersion: 'two' })
  expect(notices).toEqual(shown)
  // The one message stays when nothing was reset, and is gone after a reset: 1 - 1 = 0.
  expect(live.visibleMessages).toHaveLength(1 - shown.length)
})

test('a failed message is awaited until the companion has let go of it', () => {
  const { live, write } = openFakeSession()
  write('messages', null)
  write('metadata', { activeMessageId: 'mine' })
  live.awaitAnswerTo('mine')
  // The message has failed, but the metadata still names it as active, so it stays pending until
  // the status is idle.
  write('messages', { mine: overLimit })
  expect(live.pendingReplyId).toBe('mine')
  write('metadata', { status: 'idle' })
  expect(live.working).toBe(false)
  expect(live.visibleMessages).toMatchObject([{ id: 'mine' }])
})

test('after a minute without a sign of the service the user can go on', () => {
  vi.useFakeTimers()
  const { live, write, notices } = openFakeSession()
  write('messages', { mine: { role: 'user' } })
  write('metadata', { status: 'thinking', activeMessageId: 'mine' })
  live.awaitAnswerTo('mine')
  vi.advanceTimersByTime(50_000)
  // A changed status is a sign of life and starts the minute again. After 100 seconds in all, only
  // 50 have passed since it, and the next 10 complete the minute.
  const lastSign = { status: 'reading', activeMessageId: 'mine' }
  write('metadata', lastSign)
  vi.advanceTimersByTime(50_000)
  expect(live.working).toBe(true)
  vi.advanceTimersByTime(10_000)
  expect([live.working, live.companionBusy]).toEqual([false, false])
  expect(notices).toEqual(['Rideva could not complete this message.'])

  // Giving up does not close the session: a late answer is still shown.
  write('messages', { mine: { role: 'user' }, agent_mine: { text: 'At last' } })
  expect(live.visibleMessages).toHaveLength(2)

  live.openLiveSession('chat')
  // The same state read again after reopening is no new sign, so the companion stays idle until
  // the status changes.
  write('metadata', lastSign)
  expect(live.working).toBe(false)
  write('metadata', { ...lastSign, status: 'typing' })
  expect(live.working).toBe(true)
  live.closeLiveSession()
  expect(vi.getTimerCount()).toBe(0)
})

test('the minute goes on while the page is left, and begins anew with the next message', () => {
  vi.useFakeTimers()
  const { live, write, notices } = openFakeSession()
  const state = { status: 'thinking', activeMessageId: 'asked' }
  const visit = () => {
    live.openLiveSession('chat')
    write('messages', { asked: { role: 'user' } })
    write('metadata', state)
  }
  visit()
  // The visits repeat the same state and do not restart the minute: 20 + 20 + 15 = 55 seconds, and
  // the 5 below reach 60.
  for (const seconds of [20, 20, 15]) {
    vi.advanceTimersByTime(seconds * 1000)
    visit()
    expect(live.working).toBe(true)
  }
  vi.advanceTimersByTime(5000)
  expect(live.working).toBe(false)
  expect(notices).toHaveLength(1)

  live.awaitAnswerTo('next')
  // Counted from the new message, 55 seconds are still within its minute.
  vi.advanceTimersByTime(55_000)
  expect(live.working).toBe(true)
})

test('an answer that a dead connection has kept back comes over a new one', () => {
  vi.useFakeTimers()
  const answered = { mine: { role: 'user' }, agent_mine: { text: 'Here' } }
  // The callback stands for a new connection that delivers what was missed. It may use `write`
  // before this line has set it, because it runs only when the timers move.
  const { live, write, notices } = openFakeSession(() => write('messages', answered))
  write('messages', null)
  write('metadata', { status: 'idle' })
  live.awaitAnswerTo('mine')
  // Half a minute is enough for the connection to be renewed, so the answer arrives before the
  // user is told of a failure.
  vi.advanceTimersByTime(30_000)
  expect(live.working).toBe(false)
  expect(live.visibleMessages).toMatchObject([{ id: 'agent_mine' }, { id: 'mine' }])
  expect(notices).toEqual([])
})

type Session = ReturnType<typeof openFakeSession>

test.each<[string, (session: Session) => unknown]>([
  ['did not become ready', () => vi.advanceTimersByTime(10_000)],
  ['The selected sync drive changed.', ({ live }) => live.closeLiveSession()],
  ['Live status is unavailable.', ({ refuse }) => refuse('metadata')],
])('waiting for the session fails with %j', async (text, disturb) => {
  vi.useFakeTimers()
  const session = openFakeSession()
  const waiting = session.live.waitForLiveSession()
  // The messages alone do not make the session ready, so the wait is still open when it is
  // disturbed.
  session.write('messages', null)
  disturb(session)
  await expect(waiting).rejects.toThrow(text)
  // However the wait ends, its timeout must not be left running.
  expect(vi.getTimerCount()).toBe(0)
})
