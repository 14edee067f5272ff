import type { Page } from '@playwright/test'
import { accessibilityFaults } from '../harness/accessibility'
import { expect, test } from '../standins'
import { button, composer, goTo, messageList, openCompanion, say } from './companionPage'

// The clips play in real time.
test.slow()

/** Notes the clips that the stage shows, each as "mascot/clip". */
async function watchClips(page: Page) {
  // The list lives in the page and the handle points to it, so each call of reach reads and trims
  // the same array. Loading a new document would end both.
  const shown = await page.evaluateHandle(() => {
    const clips: string[] = []
    let last = ''
    // Samples every 20 ms and notes changes only. A clip that starts over with no other in between
    // is noted once, and a shorter one can be missed.
    setInterval(() => {
      const video = document.querySelector<HTMLVideoElement>('.clipLayer.current')
      // The mascot is the folder of the poster: a path ending in bear/hello.png would give "bear".
      const name = `${video?.poster.split('/').at(-2)}/${video?.dataset.clip}`
      if (video && name !== last) clips.push((last = name))
    }, 20)
    return clips
  })
  return {
    /** Waits for the clip, and forgets what was shown up to it. */
    async reach(clip: string) {
      await expect.poll(() => shown.jsonValue(), { timeout: 60_000 }).toContain(clip)
      // Drops everything up to the first match. With hello, rest and think noted, reaching rest
      // leaves think. Calls in a row therefore prove the order, but allow other clips in between.
      await shown.evaluate((clips, name) => clips.splice(0, clips.indexOf(name) + 1), clip)
    },
  }
}

test('the mascot greets, thinks, speaks a reply and acts it out', async ({
  app,
  page,
  standIns,
}) => {
  const clips = await watchClips(page)
  const { conversation } = await openCompanion(app, standIns)
  await clips.reach('bear/hello')
  await clips.reach('bear/rest')

  await say(page, 'I ran my first mile')
  await clips.reach('bear/think')
  conversation.answer('Well done!', { voice: standIns.mascots.voice(3), action: 'celebrate' })
  await expect(button(page, 'Read aloud')).toBeDisabled()
  await expect(button(page, 'Start audio recording')).toBeDisabled()
  await clips.reach('bear/talk')
  await clips.reach('bear/celebrate')
  await expect(button(page, 'Start audio recording')).toBeEnabled()

  // Muted, it asks for no voice, but reads a reply aloud when told to.
  await button(page, 'Mute Zuzo voice').click()
  // The earlier talk clip has been forgotten, so only a new one satisfies the wait below.
  await button(page, 'Read aloud').click()
  await clips.reach('bear/talk')
  await say(page, 'Thanks')
  const voicesAsked = () => standIns.server.received('/reply').map((call) => call.json().voice)
  // One entry for each message: the first asked for a voice, the one sent while muted did not.
  // Reading aloud adds no third.
  await expect.poll(voicesAsked).toEqual([true, false])
  expect(app.errors).toEqual([])
})

test('a voice or a clip that cannot be loaded holds nothing up', async ({
  app,
  page,
  standIns,
}) => {
  // Fails at every attempt, for the plain and the .min file alike. The watcher can still see the
  // clip, as it reads the name on the element and not whether the file has loaded.
  standIns.faults.fail(/\/(wave|think)(\.min)?\.alpha\.webm$/, { times: Infinity, code: 404 })
  standIns.faults.fail('.wav', { code: 404 })
  const clips = await watchClips(page)
  const { conversation } = await openCompanion(app, standIns)
  await clips.reach('bear/hello')
  await clips.reach('bear/rest')

  await say(page, 'Hello')
  await clips.reach('bear/think')
  // The claimed length is over 30,000 years. With the sound failing too, a page that waited for it
  // to pass would never enable recording again.
  conversation.answer('Hi', { voice: { ...standIns.mascots.voice(3), durationSeconds: 1e12 } })
  await clips.reach('bear/talk')
  await expect(button(page, 'Start audio recording')).toBeEnabled()
  await clips.reach('bear/rest')
})

test('another mascot and two books are chosen, and kept', async ({ app, page, standIns }) => {
  const clips = await watchClips(page)
  const { conversation } = await openCompanion(app, standIns)
  conversation.answer('An old remark')
  await expect(messageList(page)).toContainText('An old remark')

  standIns.faults.fail('/_mascots')
  await button(page, 'Customize Zuzo').click()
  const picker = page.getByRole('dialog', { name: 'Customize Zuzo' })
  await expect(picker.getByRole('alert')).toContainText('Mascots could not be loaded.')
  await button(page, 'Try Again').click()
  await button(page, 'Mirel').click()
  // Cancelling must leave the conversation alone; only Reset, further down, clears it.
  await button(page, 'Cancel').click()
  await expect(messageList(page)).toContainText('An old remark')
  await button(page, 'Mirel').click()
  await button(page, 'Reset').click()
  await clips.reach('sheep/hello')
  await expect(messageList(page)).not.toContainText('An old remark')

  await button(page, 'On Enough').click()
  await button(page, 'Slow Rivers').click()
  // Two books are the limit, so the third is disabled. The request below lists the latest choice
  // first.
  await expect(button(page, 'A Lantern Year')).toBeDisabled()
  await expect
    .poll(() => standIns.server.received('/zedazev/books').at(-1)?.json().books)
    .toEqual([
      { id: 'slow-rivers', title: 'Slow Rivers', author: 'Tomas Okoro' },
      { id: 'on-enough', title: 'On Enough', author: 'Mira Lindqvist' },
    ])
  expect(await accessibilityFaults(page)).toEqual([])

  await button(page, 'Rideva for WhatsApp').click()
  await expect.poll(() => app.openedLinks()).toEqual(['https://chat.example/zuzo'])

  // The restart gives a new page, so everything after it goes through app.page and not the old
  // one.
  await goTo(await app.restart(), 'Zuzo')
  await expect(composer(app.page)).toHaveAccessibleName('Message Mirel')
  await button(app.page, 'Customize Zuzo').click()
  await expect(app.page.getByRole('button', { pressed: true })).toHaveText([
    /Mirel/,
    /Slow Rivers/,
    /On Enough/,
  ])
})

test('a new mascot starts afresh, also when the page is left while it is being saved', async ({
  app,
  page,
  standIns,
}) => {
  const { conversation } = await openCompanion(app, standIns)
  conversation.answer('An old remark')
  await expect(messageList(page)).toContainText('An old remark')
  const saving = standIns.faults.stall('/zuzo/update')
  await button(page, 'Customize Zuzo').click()
  await button(page, 'Mirel').click()
  await button(page, 'Reset').click()
  // The choice is now on its way but unanswered. The old messages must still be cleared once it is
  // released, with the Timeline open.
  await saving.reached
  await page.keyboard.press('Escape')
  await goTo(page, 'Timeline')
  saving.release()
  await expect.poll(() => conversation.messages).toEqual({})
})
