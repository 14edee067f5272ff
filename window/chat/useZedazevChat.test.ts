/*
 * Tests the chat's state against a fake store, a fake journal list and a single mocked `post` that
 * stands in for the service. The tests change the journal while a request is under way, hold back
 * the journal list, and let requests fail, to see what the conversation keeps and what it drops.
 * The store and the list are shared by the tests and set back before each one.
 */
import { HttpError } from '@window/services/remote/http'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { effectScope, reactive, ref } from 'vue'
import { createZedazevChat } from './useZedazevChat'

const store = reactive({ user: { uid: 'me' }, selectedLinkedAccountId: '' })
const post = vi.fn()

vi.mock('@window/services/mainStore', () => ({ useMainStore: () => store }))
vi.mock('@window/accounts/remote/remoteDrive', () => ({
  signedInClient: async () => ({
    request: (_: string, address: string, body: object) => post(address, body),
  }),
}))
const journals = ['a', 'b'].map((id) => ({ id, linkedAccountId: `sync-${id}`, src: 'sync' }))
/**
 * Null means that the journals have not been read yet.
 */
const read = ref<typeof journals | null>(null)
vi.mock('@window/services/useLiveQuery', () => ({ useLiveQuery: () => read }))

const ANSWER = {
  status: 'ok',
  data: { answer: 'Yes', citedEntryIds: ['e1'], encryptedPastQueries: 'm', pastQueriesHash: 'h' },
}

beforeEach(() => {
  store.selectedLinkedAccountId = 'sync-a'
  read.value = journals
  post.mockReset().mockResolvedValue(ANSWER)
})

function openChat() {
  // The chat's watchers need a scope that can be stopped, or those of one test would still react
  // to the shared store in the next.
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const chat = scope.run(createZedazevChat) ?? expect.unreachable()
  async function ask(question: string) {
    chat.question = question
    await chat.sendZedazevQuestion()
  }
  return { chat, ask }
}

test.each(['sendZedazevQuestion', 'confirmZedazevTerms', 'reportZedazevConversation'] as const)(
  '%s that ends after a change of journal leaves the new conversation alone',
  async (step) => {
    const { chat, ask } = openChat()
    await ask('First')
    // The journal changes inside the request, so the reply arrives for a conversation that is
    // already gone.
    post.mockImplementationOnce(async () => {
      chat.question = 'Draft'
      store.selectedLinkedAccountId = 'sync-b'
      return ANSWER
    })
    // Only the confirmation takes the argument, as its row id.
    await chat[step]('Second')
    // One request for "First" and one for the step: a confirmation that ends too late must not ask
    // its question again.
    expect(post).toHaveBeenCalledTimes(2)
    expect(chat).toMatchObject({ messages: [{ id: 'intro' }], question: 'Draft', busy: false })
    expect(chat.memory).toEqual({})
  },
)

test('a question that a change of journal leaves without an answer returns to the field', async () => {
  const { chat, ask } = openChat()
  post.mockImplementationOnce(async () => {
    chat.question = 'And why?'
    store.selectedLinkedAccountId = 'sync-b'
    return ANSWER
  })
  await ask('When was it?')
  // The unanswered question comes first, followed by what was typed during the wait.
  expect(chat).toMatchObject({ messages: [{ id: 'intro' }], question: 'When was it? And why?' })
})

test('a question that comes before the journals are read waits for them, and is asked once', async () => {
  read.value = null
  const { chat, ask } = openChat()
  // The second call stands for a second press of Enter. Both wait for the journals; the first then
  // empties the field, and the second finds nothing to send.
  const asked = [ask('One'), chat.sendZedazevQuestion()]
  read.value = journals
  await Promise.all(asked)
  expect(post).toHaveBeenCalledTimes(1)
  expect(chat.messages.map(({ message }) => message)).toContain('Yes')
})

test('a failure keeps the memory and the question, rows have ids of their own, and ten rows are the limit', async () => {
  const { chat, ask } = openChat()
  await ask('One')
  post.mockRejectedValueOnce(
    new HttpError('', 'status', 429, { status: 'gpt_count_limit_exceeded' }),
  )
  await ask('Two')
  expect(chat.messages.at(-1)?.message).toContain('exceeded the limit')
  expect(chat.unanswered).toBe('Two')
  await ask('Three')
  expect(chat.unanswered).toBe('')
  // The memory is still that of the first answer, because the failure in between did not replace
  // it.
  expect(post.mock.lastCall?.[1]).toMatchObject({ pastQueries: 'm', pastQueriesHash: 'h' })
  expect(chat.canAsk).toBe(true)

  post.mockRejectedValueOnce(new Error('offline'))
  await chat.reportZedazevConversation()
  // A failed report adds no row and can be tried again.
  expect([chat.reporting, chat.messages.at(-1)?.message]).toEqual([false, 'Yes'])

  await ask('Four')
  // The greeting, four questions with a reply each, and one row of cited entries make 1 + 8 + 1 =
  // 10. The later answers cite "e1" again, which is already listed.
  expect(new Set(chat.messages.map(({ id }) => id)).size).toBe(10)
  expect(chat.canAsk).toBe(false)
  chat.question = 'Five'
  chat.resetZedazevConversation()
  expect(chat).toMatchObject({ question: 'Five', canAsk: true })
})
