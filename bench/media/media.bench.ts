import { createCipheriv, randomBytes } from 'node:crypto'
import { createReadStream, createWriteStream } from 'node:fs'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { launchApp } from '../../e2e/harness/app'
import { compare, defineBenchmark, timed } from '../measure'
import { pickForStoring, writeRandomFile } from './largeFiles'

/** Picking and storing 200 MB from the window, against a bare cipher pipe. */
export default defineBenchmark({
  unit: 'ms',
  limit: 1.3,
  async run() {
    const app = await launchApp()
    try {
      const source = await writeRandomFile(app.files, 200)
      let count = 0
      // The file is encrypted as it is picked, and only moved by the save.
      const store = async () => (await pickForStoring(app, source, `${++count}.mp4`))()
      const pipe = () =>
        pipeline(
          createReadStream(source),
          createCipheriv('aes-256-cbc', randomBytes(32), randomBytes(16)),
          createWriteStream(join(app.files, String(++count))),
        )
      return await compare(
        5,
        () => timed(store),
        () => timed(pipe),
      )
    } finally {
      await app.dispose()
    }
  },
})
