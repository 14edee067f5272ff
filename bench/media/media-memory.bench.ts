/*
 * Measures whether the host's memory grows with the size of a media file that it stores and then
 * serves back to the window. Each measurement takes a fresh host, since the peak covers the whole
 * life of a process.
 */
import { FILES_PATH } from '@shared/config/addresses'
import { compare, defineBenchmark } from '../measure'
import { MEGABYTE, peakHostMemory, pickForStoring, writeRandomFile } from './largeFiles'

function storeAndServe(megabytes: number): Promise<number> {
  return peakHostMemory(async (app) => {
    const store = await pickForStoring(app, await writeRandomFile(app.files, megabytes), 'a.mp4')
    await store()
    // The whole body is gathered in the page, whose memory does not count: `peakHostMemory` reads
    // the host process alone.
    const served = await app.page.evaluate(
      async (url) => (await (await fetch(url)).arrayBuffer()).byteLength,
      `${FILES_PATH}incoming-fetch/mediaFilesV1/default/a.mp4`,
    )
    if (served !== megabytes * MEGABYTE) throw new Error('The file was not served whole')
  })
}

/** The host's peak memory while it stores and serves 200 MB, against 2 MB. */
export default defineBenchmark({
  unit: 'MB',
  limit: 1.5,
  run: () =>
    compare(
      3,
      () => storeAndServe(200),
      () => storeAndServe(2),
    ),
})
