/*
 * Runs the sending flow together with the draft it takes from and gives back to, over a fake live
 * session whose records the tests write by hand. A send is held open at its request, so that each
 * test picks the order in which the message turns up, the companion gets busy and the answer
 * comes. Two visits that are given the same kept drafts play a page that is left and opened again.
 * The last tests leave sending out and check the draft alone: its files, and whose text it shows
 * for which user and drive.
 */
import { HttpError } from '@window/services/remote/http'
import { afterEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, reactive, ref, shallowReactive, shallowRef } from 'vue'
import type { ZuzoReplyRequest } from '../conversation/requests'
import { TOKEN_LIMIT } from '../conversation/errorTexts'
import { createSentPreviews } from '../conversation/sentPreviews'
import type { Conversation } from '../conversation/useConversation'
import { createScope } from '../core/scope'
import type { Drive } from '../core/useDrive'
import { inPage, openFakeSession } from '../conversation/testing/fakeDatabase'
import type { ComposerAttachment } from './attachments'
import type { KeptDrafts } from './keptDrafts'
import { useDraft } from './useDraft'
import { useSending } from './useSending'

// One test fakes the clock, and those after it need the real one back.
afterEach(() => void vi.useRealTimers())

vi.mock('./uploads', () => ({ uploadAttachments: async () => [], deleteAttachmentUploads() {} }))

/**
 * Carries no status, so `handleFailure` holds the send as uncertain. A `refused` one has status
 * 429, which ends the send and puts its text back, except when a repeated send meets
 * `conversation_busy`.
 */
const unanswered = new HttpError('Timed out', 'unreachable')
const refused = (code: string) => new HttpError('Refused', 'status', 429, { status: code })

/**
 * Made anew for each caller, so that drafts pass from one visit to another only where a test hands
 * over the same object.
 */
const noDrafts = (): KeptDrafts => ({
  texts: reactive({}),
  attachments: shallowReactive<KeptDrafts['attachments']>({}),
  recordings: {},
  returning: ref(false),
  setAside: shallowRef(),
  unanswered: shallowReactive<KeptDrafts['unanswered']>({}),
  keepUnanswered: async () => {},
})

/** A visit to the page. The drafts of an earlier one are given where they matter. */
function setUp(kept = noDrafts(), conversationId = 'chat') {
  const { live, events, write } = openFakeSession()
  write('messages', null)
  // Session version 1 is what gives the messages of these tests ids that begin with `user_1_`.
  write('metadata', { sessionVersion: 1 })
  const calls: { body: ZuzoReplyRequest; end: (outcome: object) => void }[] = []
  const conversation = {
    conversationId,
    // Opening sets the id that the other visits start with, so a visit that begins without one can
    // still repeat a send made in `chat`.
    initiate: async () => void (conversation.conversationId = 'chat'),
    usage: { refreshUsage() {} },
    contextChanges() {},
    mergeContext() {},
    request: (_: string, body: ZuzoReplyRequest) =>
      new Promise((resolve, reject) => {
        // The request stays open until the test ends it: an `Error` rejects it, anything else
        // becomes the reply.
        calls.push({ body, end: (it) => (it instanceof Error ? reject(it) : resolve(it)) })
      }),
  } as unknown as Conversation
  const scope = createScope()
  const draft = useDraft(scope, kept, { isGone: (driveId) => driveId === 'deleted' })
  const sending = inPage(() =>
    useSending({
      scope,
      events,
      conversation,
      live,
      draft,
      drive: { uid: 'user' } as Drive,
      previews: createSentPreviews({} as Storage),
      sendSound: { prime() {}, play() {} },
      canSend: () => true,
      wantsVoice: () => false,
    }),
  )
  // An unanswered message is adopted through this event. Without it, `arrive` would leave the text
  // of a held send in the composer.
  events.on('messagesChanged', sending.adoptDeliveredMessage)
  events.on('replySettled', sending.keepInSight)

  /** Sends the text, and holds the call until `end`. */
  async function send(text: string) {
    draft.composerText = text
    // Taken before sending, so that the wait below is for this send's own request and not for an
    // earlier one.
    const index = calls.length
    const done = sending.sendComposedMessage()
    const { body, end } = await vi.waitUntil(() => calls[index])
    return {
      body,
      arrive: () =>
        write('messages', { [`user_1_${body.clientId}`]: { role: 'user', text: body.message } }),
      // Waits for the whole flow and not just the request, so the phase and the composer are
      // settled when a test looks at them.
      async end(outcome: object) {
        end(outcome)
        await done
      },
    }
  }

  // The watcher that sets a send aside does not run synchronously, hence the tick. After it, the
  // composer no longer holds the message that is being sent.
  async function becomeBusy() {
    write('metadata', { sessionVersion: 1, status: 'thinking' })
    await nextTick()
  }

  const becomeIdle = () => write('metadata', { sessionVersion: 1 })

  return { scope, live, draft, sending, send, becomeBusy, becomeIdle, write }
}

// In all four cases "First" has left the composer before the outcome is known. A refusal puts it
// back before "Second". The third case loses just the answer: the message is in the list by then,
// so the failure counts as a delivery and nothing comes back.
test.each([
  ['succeeds', { messageId: 'id' }, false, 'Second'],
  ['runs into the allowance', refused(TOKEN_LIMIT), false, 'First\nSecond'],
  ['arrives, but is not answered', unanswered, true, 'Second'],
  [
    'is refused for the message of another device',
    refused('conversation_busy'),
    false,
    'First\nSecond',
  ],
])('nothing typed is lost when a send %s', async (_, outcome, arrives, left) => {
  const { draft, sending, send, becomeBusy } = setUp()
  const call = await send('First')
  await becomeBusy()
  expect(draft.composerText).toBe('')
  draft.composerText = 'Second'
  if (arrives) call.arrive()
  await call.end(outcome)
  expect(draft.composerText).toBe(left)
  expect(sending.deliveryUncertain).toBe(false)
})

test('a message that the allowance does not cover ends the talk, until it is sent again', async () => {
  const { live, send, write } = setUp()
  // The service's clock may be ahead.
  const reply = { role: 'assistant', text: 'Hi', createdAt: Date.now() + 60_000 }
  // The reply is dated a minute ahead. A refused message dated by the local clock would sort
  // before it, so `messageOf` takes the latest message's time plus one.
  write('messages', { reply })
  for (const text of ['Hello', 'Hello there']) {
    const call = await send(text)
    // The second round shows that a new send clears the refused message of the one before, as the
    // list is back to the reply alone.
    expect(live.visibleMessages).toMatchObject([reply])
    await call.end(refused(TOKEN_LIMIT))
    expect(live.visibleMessages).toMatchObject([reply, { text, error: TOKEN_LIMIT }])
  }
})

test.each([
  ['succeeds', { messageId: 'id' }, 'Second'],
  ['is refused', refused('conversation_busy'), 'First\nSecond'],
])('the next message can be typed while a send that %s is under way', async (_, outcome, left) => {
  const { draft, sending, send } = setUp()
  const call = await send('First')
  expect(sending.nextText).toBe('')
  // Each value is the whole next text, as an input field would report it, so it has to replace the
  // previous one behind "First" and not add to it.
  for (const text of ['S', 'Secon', 'Second']) sending.nextText = text
  expect(sending.nextText).toBe('Second')
  expect(sending.pendingUserMessage?.text).toBe('First')
  await call.end(outcome)
  // After a refusal nothing is held any more, so `nextText` is the whole composer again, with the
  // returned message in it.
  expect(sending.nextText).toBe(left)
  expect(draft.composerText).toBe(left)
})

test('what is typed on after a message that came back is the next one', async () => {
  const { draft, sending, send } = setUp()
  const call = await send('First')
  await call.end(unanswered)
  // Nothing is held now, so this appends to the full composer text. `hold` has begun a new line
  // after "First", which keeps the two apart when the first is withdrawn.
  sending.nextText += 'Second'
  expect(sending.deliveryUncertain).toBe(true)
  call.arrive()
  expect(draft.composerText).toBe('Second')
})

test.each(['while the companion is at work', 'after it has been put back'])(
  'an unanswered message that arrives %s leaves the next one in the composer',
  async (when) => {
    const { draft, sending, send, becomeBusy, becomeIdle } = setUp()
    await draft.addAttachments([new File([], 'first.wav')])
    const call = await send('First')
    await becomeBusy()
    draft.composerText = 'Second'
    await draft.addAttachments([new File([], 'second.wav')])
    // The companion is still busy, perhaps with this very message, so the send becomes uncertain
    // but stays aside and the composer is left alone.
    await call.end(unanswered)
    expect(draft.composerText).toBe('Second')
    if (when.startsWith('after')) {
      // Going idle without the message means that the companion was busy with something else. The
      // watcher then calls `hold` again, which now puts the text and its file back before the next
      // ones.
      becomeIdle()
      await nextTick()
      expect(draft.composerText).toBe('First\nSecond')
      expect(draft.composerAttachments).toHaveLength(2)
    }
    call.arrive()
    expect(draft.composerText).toBe('Second')
    expect(draft.composerAttachments.map(({ name }) => name)).toEqual(['second.wav'])
    expect(sending.deliveryUncertain).toBe(false)
    // While the companion is busy a send ends in a notice without any request, and the wait in
    // `send` would find nothing.
    becomeIdle()
    expect((await send('Second')).body.clientId).not.toBe(call.body.clientId)
  },
)

test('a message that is put back before a long one makes both too long to send', async () => {
  const { draft, send, becomeBusy } = setUp()
  // 3990 characters, a line break and the 14 of "Second thought" make 4005. Cutting 5 leaves
  // exactly 4000, which is still allowed.
  const call = await send('x'.repeat(3990))
  await becomeBusy()
  draft.composerText = 'Second thought'
  await call.end(refused('conversation_busy'))
  expect(draft.composerText).toMatch(/x\nSecond thought$/)
  expect(draft.excess).toBe('Maximum 4000 characters.')
  draft.composerText = draft.composerText.slice(5)
  expect(draft.excess).toBe('')
})

test('a message that was taken stays in sight when nothing more is heard', async () => {
  const { live, send } = setUp()
  const call = await send('First')
  // Faked after `send`, which waits on the real clock, but before the reply is handled, so that
  // the wait for an answer can be run out by hand.
  vi.useFakeTimers()
  await call.end({ messageId: `user_1_${call.body.clientId}` })
  vi.advanceTimersByTime(60_000)
  expect(live.working).toBe(false)
  expect(live.visibleMessages).toMatchObject([{ text: 'First' }])
  // The local copy has the same id as the record that turns up late, so the list must show one
  // message and not two.
  call.arrive()
  expect(live.visibleMessages).toHaveLength(1)
})

test('a held send is repeated only while its text is unchanged', async () => {
  const { send } = setUp()
  const sent = []
  for (const text of ['Hello', 'Hello', 'Hello!']) {
    const call = await send(text)
    await call.end(unanswered)
    sent.push(call.body)
  }
  // The same client id lets the service recognise the repeat. "Hello!" no longer holds "Hello" as
  // a message of its own, so it is prepared afresh with a new id.
  expect(sent[1]).toEqual(sent[0])
  expect(sent[2]).toMatchObject({ message: 'Hello!' })
  expect(sent[2]?.clientId).not.toBe(sent[0]?.clientId)
})

test('what was typed after an unanswered message waits until that one has been taken', async () => {
  const { draft, sending, send } = setUp()
  const first = await send('First ')
  await first.end(unanswered)
  // The composer still starts with the held message, so the press repeats that one as it was, and
  // "and more" becomes the next text.
  const again = await send('First and more')
  expect(again.body).toEqual(first.body)
  expect(sending.pendingUserMessage?.text).toBe('First ')
  expect(sending.nextText).toBe('and more')
  // The service may be busy with this very message.
  await again.end(refused('conversation_busy'))
  // A busy refusal of a repeated send proves nothing about the message, so it stayed uncertain and
  // this third press sends the same body again.
  const once = await send(draft.composerText)
  expect(once.body).toEqual(first.body)
  await once.end({ messageId: 'id' })
  expect(draft.composerText).toBe('and more')
})

test('a send that a reload cut short is held, and adopted when it turns up', async () => {
  const { scope, draft, sending, send } = setUp()
  const call = await send('Hello')
  // Once the scope has moved on, the flow returns without ending its run. `abandon` has to make
  // the send uncertain first, or it would remain in the calling phase.
  sending.abandon()
  scope.drive.next()
  await call.end({ messageId: 'late' })
  expect(sending.deliveryUncertain).toBe(true)
  call.arrive()
  expect(draft.composerText).toBe('')
})

test.each([
  ['before', 'user_1', 'First'],
  ['after', 'user_2', ''],
])('a message that arrives %s another device resets the conversation', async (_, version, left) => {
  const { draft, send, write } = setUp()
  const call = await send('First')
  // The session is replaced during the call. A reply with `user_1` belongs to the old session and
  // went with it, so the text stays. One with `user_2` was written after the reset and counts as
  // delivered.
  write('metadata', { sessionVersion: 2 })
  await call.end({ messageId: `${version}_${call.body.clientId}` })
  expect(draft.composerText).toBe(left)
})

// A held message is withdrawn where it ends at a space or a line break. "Firstly" merely begins
// with the same letters, so it is left as it is.
test.each([
  ['First and more', 'and more'],
  ['First\nSecond', 'Second'],
  ['Firstly', 'Firstly'],
])('of %j, an unanswered "First" that arrives leaves %j', async (text, left) => {
  const { draft, send } = setUp()
  const call = await send('First')
  await call.end(unanswered)
  draft.composerText = text
  call.arrive()
  expect(draft.composerText).toBe(left)
})

test('a message that was being sent when the window ended leaves the composer of the next one', async () => {
  const drafts = noDrafts()
  // This call is left open for good, as if the window had closed. What the next visit knows of it
  // comes from the shared drafts.
  const call = await setUp(drafts).send('First')
  const { draft, write } = setUp(drafts)
  draft.composerText = 'First\nSecond'
  write('messages', {})
  expect(draft.composerText).toBe('First\nSecond')
  const arrived = { [`user_1_${call.body.clientId}`]: { role: 'user', text: 'First' } }
  write('messages', arrived)
  expect(draft.composerText).toBe('Second')
  // The delivery has been settled once, so the same record seen again must not take away words
  // that were typed anew.
  draft.composerText = 'First'
  write('messages', arrived)
  expect(draft.composerText).toBe('First')
})

test.each([
  ['open', 'chat'],
  ['still to be opened', ''],
])(
  'a message that was being sent when the page was left is repeated as it was in a conversation that is %s',
  async (_, conversationId) => {
    const drafts = noDrafts()
    const call = await setUp(drafts).send('First')
    // With no conversation open there is no session to compare, so the send counts as repeatable.
    // `sendComposedMessage` checks again after opening, when the id and version can be matched.
    const { draft, send } = setUp(drafts, conversationId)
    const again = await send('First\nSecond')
    expect(again.body).toEqual(call.body)
    await again.end({ messageId: 'id' })
    expect(draft.composerText).toBe('Second')
    expect((await send('Second')).body.clientId).not.toBe(call.body.clientId)
  },
)

test.each([
  ['arrives', { messageId: 'id' }, /^Second$/],
  ['is refused', refused('conversation_busy'), /^First\nSecond$/],
  ['is not answered', unanswered, /^First\s+Second$/],
])('a message set aside when the page was left, which then %s', async (_, outcome, left) => {
  const drafts = noDrafts()
  // A scope of its own lets `stop` run the disposal hooks, as leaving the page does, while the
  // request goes on.
  const page = effectScope()
  const { draft, send, becomeBusy } = page.run(() => setUp(drafts))!
  const call = await send('First')
  await becomeBusy()
  expect(drafts.setAside.value?.text).toBe('First')
  draft.composerText = 'Second'
  // Leaving puts "First" back before "Second" and clears what was set aside. When the request then
  // succeeds, the flow still withdraws the text from the kept draft, though its page is gone.
  page.stop()
  expect(drafts.setAside.value).toBeUndefined()
  await call.end(outcome)
  expect(setUp(drafts).draft.composerText).toMatch(left)
})

test('the words of a delivered message can be sent again as a new one', async () => {
  const { scope, sending, send, becomeBusy, becomeIdle } = setUp()
  const first = await send('Yes')
  first.arrive()
  await becomeBusy()
  // The message is already in the list, so `abandon` forgets the send instead of holding it.
  // Otherwise the next "Yes" could pass for a repeat.
  sending.abandon()
  scope.drive.next()
  first.arrive()
  becomeIdle()
  expect((await send('Yes')).body.clientId).not.toBe(first.body.clientId)
})

// The first file is one byte over 10 MiB. Six files at once are refused as a whole, whereas an
// unfit one among others leaves a single file attached. The result is `false` even then.
test.each([
  [[new File([new Uint8Array(10 * 1024 * 1024 + 1)], 'long.mp3')], 0],
  [Array.from({ length: 6 }, () => new File([], 'clip.wav')), 0],
  [[new File([], 'clip.OGA'), new File([], 'notes.txt'), new File([], 'late.wav')], 1],
])('unfit files are refused (%#)', async (files, kept) => {
  const { draft } = setUp()
  expect(await draft.addAttachments(files)).toBe(false)
  expect(draft.composerAttachments).toHaveLength(kept)
  expect(draft.preparing).toBe(false)
})

test('an attached file may be gone from the disk before it is sent', async () => {
  const { draft } = setUp()
  const onDisk = new File(['sound'], 'clip.wav')
  expect(await draft.addAttachments([onDisk])).toBe(true)
  const held = draft.composerAttachments[0]?.file
  // The draft holds a copy with the content already read, so it does not depend on the original. A
  // file that can't be read is refused on attaching, not on sending.
  expect(held).not.toBe(onDisk)
  expect(await held?.text()).toBe('sound')
  onDisk.arrayBuffer = () => Promise.reject(new Error('Gone'))
  expect(await draft.addAttachments([onDisk])).toBe(false)
})

test.each([
  ['the same user, whose drive is not yet known', 'ada', undefined, 'Private'],
  ['the same user and drive', 'ada', 'diary', 'Private'],
  ['another drive', 'ada', 'work', ''],
  ['another user, whose drive is not yet known', 'bob', undefined, ''],
])('the draft after a reload for %s', (_, uid, driveId, left) => {
  const { draft } = setUp()
  draft.belongTo('ada', 'diary')
  draft.composerText = 'Private'
  // Without a drive id, the same user keeps seeing the draft of the drive last known. Another user
  // must not, even before their drive is known.
  draft.belongTo(uid, driveId)
  expect(draft.composerText).toBe(left)
})

test('what was typed while no drive could be found is there as soon as one is', () => {
  const kept = noDrafts()
  // Drafts are kept under user and drive, here with the drive part left empty. They move to the
  // first drive that is found, and text that appears there later is added on a new line.
  kept.texts['ada/'] = 'Early'
  const { draft } = setUp(kept)
  draft.belongTo('ada', 'diary')
  expect(draft.composerText).toBe('Early')
  kept.texts['ada/'] = 'Earlier words that the host gives back late'
  expect(draft.composerText).toBe('Early\nEarlier words that the host gives back late')
})

test('the draft of a drive that was deleted elsewhere continues in the next one', () => {
  const kept = noDrafts()
  const photo = { name: 'kite.jpg' } as ComposerAttachment
  Object.assign(kept.texts, { 'ada/deleted': 'About the kite', 'ada/work': 'Not yet' })
  kept.texts['bob/deleted'] = 'Not hers'
  kept.attachments['ada/deleted'] = [photo]
  const { draft } = setUp(kept)
  // With no drive known yet, the orphaned draft waits and the composer is empty. The next drive,
  // `diary`, then takes over its text and photo, while `work` keeps its own draft and Bob's stays
  // out.
  draft.belongTo('ada')
  expect(draft.isEmpty).toBe(true)
  draft.belongTo('ada', 'diary')
  expect(draft.content).toEqual({ text: 'About the kite', attachments: [photo] })
  draft.belongTo('ada', 'work')
  expect(draft.content).toEqual({ text: 'Not yet', attachments: [] })
})

test('what is typed before the drive is known continues its draft', () => {
  const { draft } = setUp()
  draft.belongTo('ada', 'diary')
  draft.composerText = 'Yesterday'
  // Passing through another user lets go of the diary. Otherwise its draft would still be on show,
  // and "Today" would replace "Yesterday" instead of being joined to it.
  draft.belongTo('bob')
  draft.belongTo('ada')
  draft.composerText = 'Today'
  draft.belongTo('ada', 'diary')
  expect(draft.composerText).toBe('Yesterday\nToday')
  draft.belongTo('ada', 'work')
  expect(draft.composerText).toBe('')
})
