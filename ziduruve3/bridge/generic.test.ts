/*
 * Checks which host receives a page's messages and in what form, by replacing `window` with a stub
 * that has the members of one kind of host or another. One commands object serves all the tests,
 * since it looks at `window` afresh on each call.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { GenericCommands } from './generic'

const commands = new GenericCommands()

/**
 * `top` is a different object from the stubbed window, so the page counts as embedded. The
 * returned spy records what reaches the top window.
 */
function embed(members: object = {}) {
  const top = { postMessage: vi.fn() }
  vi.stubGlobal('window', { top, location: { origin: 'http://own.test' }, ...members })
  return top.postMessage
}

afterEach(() => vi.unstubAllGlobals())

test('a web host gets messages for its own origin only, and cannot be asked', () => {
  const posted = embed()
  commands.sendEditorReady()
  // The function `act` is there to be lost: the JSON round trip leaves only `on`, as expected
  // below.
  commands.sendToClientObject('state', { on: true, act: () => {} })

  expect(commands.sendToClientRequest('requestText')).toBeNull()
  expect(posted.mock.calls).toStrictEqual([
    [{ name: 'ready', data: { isReady: true } }, 'http://own.test'],
    [{ name: 'state', data: { on: true } }, 'http://own.test'],
  ])
  expect([commands.isNative(), commands.isExternal()]).toEqual([false, true])
})

test('an Android host gets flat arguments and comes before every other', () => {
  const [pairs, object, postMessage] = [vi.fn(), vi.fn(), vi.fn()]
  // All three channels exist at once here, so the empty call lists at the end prove that the
  // Android one shuts out the others.
  const posted = embed({
    Native: {
      receivedFromEditorStringStringString: pairs,
      receivedFromEditorObject: object,
      receivedFromEditorRequest: (name: string) => `answer to ${name}`,
    },
    webkit: { messageHandlers: { receivedFromEditor: { postMessage } } },
  })
  commands.sendToClientStringStringString('open', 'what', 'img', 'val', 'a.png', 'val2', '')
  commands.sendToClientObject('bibIds', ['a'])

  expect(pairs).toHaveBeenCalledWith('open', 'what', 'img', 'val', 'a.png', 'val2', '')
  expect(object).toHaveBeenCalledWith('bibIds', '["a"]')
  expect(commands.sendToClientRequest('requestText')).toBe('answer to requestText')
  expect([postMessage.mock.calls, posted.mock.calls]).toEqual([[], []])
})

test('an iOS host gets the message, unless it lacks the handler', () => {
  const postMessage = vi.fn()
  embed({ webkit: { messageHandlers: { receivedFromEditor: { postMessage } } } })
  commands.sendToClientNumberNumber('size', 'width', 1, 'height', 2)
  expect(postMessage).toHaveBeenCalledWith({ name: 'size', data: { width: 1, height: 2 } })

  // With `messageHandlers` but no `receivedFromEditor` the page still counts as native, yet its
  // message falls through to the top window.
  const posted = embed({ webkit: { messageHandlers: {} } })
  commands.sendEditorReady()
  expect(commands.isNative()).toBe(true)
  expect(posted).toHaveBeenCalledOnce()
})
