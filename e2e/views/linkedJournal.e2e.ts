import { existsSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { contentsOf } from '@host/files/testing/zips'
import { samplePicture, sampleVideo } from '@host/media/testing/samples'
import { REDUCED_SIDES } from '@shared/fileAddresses'
import { SYNC_PATHS } from '@window/accounts/clients/paths'
import { syncAll } from '../accounts/accountScreens'
import { signIn, signInWithDrive } from '../accounts/signedIn'
import { expect, test } from '../standins'
import { seedEntries } from './seed'
import { paintLandscape } from './seed/landscapes'
import { chooseAction, item, viewer, viewerText } from './viewsPage'

test('the viewer fetches the text and the media that the sync left on the server', async ({
  app,
  page,
  standIns,
}) => {
  const user = standIns.users.add()
  const drive = standIns.sync.addDrive(user)
  drive.listedTextLimit = 10
  // The preview holds less than the text, so the screen tells which of the two the viewer has.
  const entry = drive.add({ text: '<p>The start and the end</p>', previewText: '<p>The start</p>' })
  const picture = await readFile(await paintLandscape(app.files, 'alps'))
  const file = drive.addFile(entry.id, picture, {
    alias: 'lake.jpg',
    ext: '.jpg',
    mimeType: 'image/jpeg',
    position: '0',
    fileMetadataDate: entry.dateOfJournal,
  })
  standIns.faults.refuse(SYNC_PATHS.getFile, 'unavailable')
  await signIn(page, user)
  // An icon stands in for the picture while its file cannot be fetched.
  await expect(item(page, 'The start').locator('.mediaTile i')).toBeVisible()
  standIns.faults.clear()
  await syncAll(page)
  // A width of 0 belongs to a picture that has not loaded.
  await expect(item(page, 'The start').locator('.mediaTile img')).not.toHaveJSProperty(
    'naturalWidth',
    0,
  )

  standIns.faults.refuse(SYNC_PATHS.getEntry, 'unavailable')
  await item(page, 'The start').click()
  await expect(viewerText(page)).toHaveText('The start')
  // With just the preview at hand, an edit would start from a shortened text, so the editor stays
  // shut until the rest has come.
  await expect(viewer(page).getByRole('button', { name: 'Editor' })).toBeDisabled()
  await expect(viewer(page).getByRole('button', { name: 'Try Again' })).toBeVisible()
  standIns.faults.clear()
  await viewer(page).getByRole('button', { name: 'Try Again' }).click()
  await expect(viewerText(page)).toHaveText('The start and the end')

  const [original, archive] = [join(app.files, 'original.jpg'), join(app.files, 'entry.zip')]
  // The answer for the save dialog is given before the click that opens it.
  await app.answerDialog(original)
  await viewer(page).getByRole('button', { name: 'Download Original Quality' }).click()
  await expect.poll(() => existsSync(original)).toBe(true)
  expect((await readFile(original)).equals(picture)).toBe(true)

  await app.answerDialog(archive)
  await chooseAction(page, 'Export to ZIP')
  await expect.poll(() => existsSync(archive)).toBe(true)
  expect(Object.keys(await contentsOf(archive)).sort()).toEqual(
    [`${entry.id}.json`, `${file.id}.jpg`].sort(),
  )

  standIns.faults.refuse(SYNC_PATHS.listFiles, 'unavailable')
  await app.answerDialog(archive)
  await chooseAction(page, 'Export to ZIP')
  // The first export already took entry.zip, so the same answer leads to a numbered name.
  await expect(page.getByText('entry (2).zip is not complete.')).toBeVisible()
  const incomplete = await contentsOf(join(app.files, 'entry (2).zip'))
  expect(Object.keys(incomplete)).toEqual([`${entry.id}.json`])
})

test('a tile shows a small copy of a photo, also where the server gives the photo itself as that', async ({
  page,
  standIns,
}) => {
  const user = standIns.users.add()
  const drive = standIns.sync.addDrive(user)
  const entry = drive.add({ text: 'A large photo' })
  drive.addFile(entry.id, await samplePicture(2800, 2100).jpeg().toBuffer(), {
    alias: 'large.jpg',
    ext: '.jpg',
    mimeType: 'image/jpeg',
    position: '0',
    fileMetadataDate: entry.dateOfJournal,
  })
  await signIn(page, user)
  const picture = item(page, 'A large photo').locator('.mediaTile img')
  // The height must be that of the small copy, although the served picture is 2100 high.
  await expect(picture).toHaveJSProperty('naturalHeight', REDUCED_SIDES.small)
})

test('a film that is being watched plays on once it has been uploaded', async ({
  app,
  page,
  standIns,
}) => {
  const film = join(app.files, 'clip.mp4')
  await writeFile(film, sampleVideo(120))
  const { linkedAccountId } = await signInWithDrive(app, standIns)
  await seedEntries(page, [{ date: '2024-03-01', text: 'Concert', media: [film] }], linkedAccountId)
  await item(page, 'Concert').click()
  const video = viewer(page).locator('video')
  // Starts the film and moves to second 20, then gives the address it plays from, which the upload
  // is to replace.
  const before = await video.evaluate(async (element: HTMLVideoElement) => {
    await element.play()
    element.currentTime = 20
    return element.src
  })
  await syncAll(page)
  await expect(video).not.toHaveAttribute('src', before)
  // Gives false while the film is paused, so a position counts only during playback.
  const place = () =>
    video.evaluate(({ paused, currentTime }: HTMLVideoElement) => !paused && currentTime)
  // A film started anew at the new address would be near 0; beyond 20 means that it went on from
  // its place.
  await expect.poll(place).toBeGreaterThan(20)
})

test('the entries stay under the pointer while a star is sent, and tell when it was not', async ({
  page,
  standIns,
}) => {
  const user = standIns.users.add()
  standIns.sync.addDrive(user).add({ text: '<p>Lake</p>' })
  await signIn(page, user)
  await item(page, 'Lake').click()
  await expect(viewerText(page)).toHaveText('Lake')
  const place = await item(page, 'Lake').boundingBox()
  const star = viewer(page).getByRole('button', { name: 'Starred' })
  const sending = standIns.faults.stall(SYNC_PATHS.updateEntry)
  await star.click()
  await sending.reached
  // The row must not have moved although the upload is still held.
  expect(await item(page, 'Lake').boundingBox()).toEqual(place)

  // Refused without end, so that repeated tries fail too. It is set before the held upload is let
  // go.
  standIns.faults.refuse(SYNC_PATHS.updateEntry, 'unavailable', { times: Infinity })
  await star.click()
  sending.release()
  await expect(page.getByRole('button', { name: /^1 unsynced entries/ })).toBeVisible()
  standIns.faults.clear()
  await syncAll(page)
  await expect(page.getByRole('button', { name: /unsynced entries/ })).toBeHidden()
})
