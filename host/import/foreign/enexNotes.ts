/*
 * Reads an export as a stream of XML events and gives out one note at a time. `readEnexNotes`
 * keeps the path of open elements inside the current note, and `addText` uses it to send each
 * piece of text to a field, the latest task or the latest attachment. Attachment data goes
 * straight to a file, and its `hash` is known only after `end()`.
 */
import { createHash, randomUUID, type Hash } from 'node:crypto'
import { appendFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { MAX_MEDIA_FILE_SIZE } from '@host/media/limits'
import type { EnexTask } from './enexContent'
import { readXmlEvents } from './xmlEvents'

/** An attachment, decoded into a file as its text goes by. */
class EnexResource {
  fileName = ''
  mimeType = ''
  hasData = false
  private textLength = 0
  /**
   * Up to three base64 digits that wait for the next piece, since four digits make three bytes.
   */
  private undecoded = ''
  /** By which the note's content names it. */
  hash = ''
  /** Only while its text goes by: a small file can have millions of attachments. */
  private digest?: Hash

  constructor(readonly path: string) {}

  /**
   * An upper bound, since white space and padding count too: 8 characters give 6 bytes.
   */
  get estimatedSize(): number {
    return Math.ceil(this.textLength / 4) * 3
  }

  async append(base64: string): Promise<void> {
    this.hasData ||= /\S/.test(base64)
    this.textLength += base64.length
    // Past the limit only the length still grows, and `end()` removes what was written.
    if (this.estimatedSize > MAX_MEDIA_FILE_SIZE) return
    const digits = this.undecoded + base64.replace(/\s+/g, '')
    // Of 10 digits, 8 are decoded now and 2 wait.
    const whole = digits.length - (digits.length % 4)
    this.undecoded = digits.slice(whole)
    await this.write(digits.slice(0, whole))
  }

  private async write(base64: string): Promise<void> {
    const bytes = Buffer.from(base64, 'base64')
    this.digest ??= createHash('md5')
    this.digest.update(bytes)
    await appendFile(this.path, bytes)
  }

  async end(): Promise<void> {
    // `force`, because a first piece above the limit leaves no file to remove.
    if (this.estimatedSize > MAX_MEDIA_FILE_SIZE) await rm(this.path, { force: true })
    else await this.write(this.undecoded)
    this.hash = this.digest?.digest('hex') ?? ''
    this.digest = undefined
  }
}

/**
 * Copied for each task, because the text is appended to the object itself.
 */
const NEW_TASK: EnexTask = { title: '', taskStatus: '', taskGroupNoteLevelID: '', sortWeight: '' }

export interface EnexNote {
  title: string
  content: string
  created: string
  resources: EnexResource[]
  tasks: EnexTask[]
  /** Set when the note's XML is not well formed. */
  damage?: Error
}

/**
 * Text of elements that are no field of a task is dropped.
 */
function addTaskText(task: EnexTask | undefined, field: string, text: string): void {
  if (task && Object.hasOwn(task, field)) task[field as keyof EnexTask] += text
}

async function addText(note: EnexNote, path: string, text: string): Promise<void> {
  const resource = note.resources.at(-1)
  if (path === 'title' || path === 'content' || path === 'created') note[path] += text
  else if (path.startsWith('task/')) addTaskText(note.tasks.at(-1), path.slice(5), text)
  else if (resource && path === 'resource/data') await resource.append(text)
  else if (resource && path === 'resource/mime') resource.mimeType += text
  else if (resource && path === 'resource/resource-attributes/file-name') resource.fileName += text
}

/** Gives the notes one by one, their attachments in `folder`. Throws, last, if the file is damaged. */
export async function* readEnexNotes(file: string, folder: string): AsyncGenerator<EnexNote> {
  let root: string | undefined
  let note: EnexNote | undefined
  let fileDamage: Error | undefined
  const path: string[] = []

  for await (const event of readXmlEvents(file, 'data')) {
    if (event.kind === 'error') {
      // Damage inside a note is charged to that note, other damage to the file. The first error is
      // kept.
      if (note) note.damage ??= event.error
      else fileDamage ??= event.error
    } else if (event.kind === 'text') {
      if (note) await addText(note, path.join('/'), event.text)
    } else if (event.kind === 'open') {
      root ??= event.name
      if (root === 'en-export' && event.name === 'note') {
        // A new note while one is open means that the open one never ended.
        if (note) yield { ...note, damage: new Error('The note is not closed') }
        note = { title: '', content: '', created: '', resources: [], tasks: [] }
        path.length = 0
      } else if (note) {
        path.push(event.name)
        const element = path.join('/')
        if (element === 'resource')
          note.resources.push(new EnexResource(join(folder, randomUUID())))
        if (element === 'task') note.tasks.push({ ...NEW_TASK })
      }
    } else if (note) {
      // Must come before the `pop`, which takes the path apart. The note leaves with its hashes
      // complete.
      if (path.join('/') === 'resource/data') await note.resources.at(-1)?.end()
      // An empty path gives `undefined`: then it is the note itself that closes.
      if (path.pop() !== undefined) continue
      yield note
      note = undefined
    }
  }

  // A note still open was cut off, and whatever followed it is missing too.
  if (note) yield note
  const damage = fileDamage ?? note?.damage
  if (damage) throw damage
}
