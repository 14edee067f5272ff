import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, open, readdir, rename, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { pipeline } from 'node:stream/promises'

/** The bytes themselves, or a function that writes them to the path it is given. */
type Content =
  string | Uint8Array | AsyncIterable<Uint8Array> | ((draft: string) => Promise<unknown>)

interface WriteOptions {
  mode?: number
  /** False skips the flush to disk, for a copy that can be made again. */
  durable?: boolean
}

const FLUSH_INTERVAL_BYTES = 16 * 1024 * 1024
/** Room for the next chunks to be made (enciphered, say) while the last is being written. */
const WRITE_BEHIND_BYTES = 1024 * 1024

const DRAFT_NAME = /^\.[0-9a-f-]{36}\.draft$/

/** The names of this process's drafts. Their age would not tell: a linked file keeps its own. */
const draftsUnderWay = new Set<string>()

export async function flush(path: string, flags = 'r+'): Promise<void> {
  const file = await open(path, flags)
  await file.sync().finally(() => file.close())
}

/** Lets the disk work while a large file is still arriving, so that the last flush is short. */
async function* flushingAlong(chunks: AsyncIterable<Uint8Array>, path: string) {
  let flushing = Promise.resolve()
  let unflushed = 0
  for await (const chunk of chunks) {
    yield chunk
    unflushed += chunk.length
    if (unflushed < FLUSH_INTERVAL_BYTES) continue
    await flushing
    unflushed = 0
    flushing = flush(path)
    // Its failure is raised where it is next awaited.
    flushing.catch(() => {})
  }
  await flushing
}

/** Readers never see a partial file: the target appears only by rename. Makes missing folders. */
export async function writeAtomically(
  target: string,
  content: Content,
  { mode, durable = true }: WriteOptions = {},
): Promise<void> {
  const name = `.${randomUUID()}.draft`
  const draft = join(dirname(target), name)
  await mkdir(dirname(target), { recursive: true })
  draftsUnderWay.add(name)
  try {
    if (typeof content === 'function') {
      await content(draft)
    } else if (typeof content === 'string' || content instanceof Uint8Array) {
      await writeFile(draft, content, { mode })
    } else {
      const file = await open(draft, 'w', mode)
      const writer = file.createWriteStream({ highWaterMark: WRITE_BEHIND_BYTES })
      await pipeline(durable ? flushingAlong(content, draft) : content, writer)
    }
    if (durable) await flush(draft)
    await rename(draft, target)
    // The new name outlasts a power cut once its folder is flushed, which not every system can do.
    if (durable) await flush(dirname(target), 'r').catch(() => {})
  } finally {
    draftsUnderWay.delete(name)
    await rm(draft, { force: true })
  }
}

/** Removes the drafts that a crash left in a folder to which no other process writes. */
export async function removeStaleDrafts(folder: string): Promise<void> {
  if (!existsSync(folder)) return
  const files = await readdir(folder, { recursive: true, withFileTypes: true })
  for (const { parentPath, name } of files) {
    if (DRAFT_NAME.test(name) && !draftsUnderWay.has(name)) {
      await rm(join(parentPath, name), { force: true })
    }
  }
}
