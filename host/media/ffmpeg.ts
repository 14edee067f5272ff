import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { unpacked } from '@host/disk/unpacked'
import type { Settings } from '@shared/config/publicConfig'

const TIME_LIMIT_MS = 30 * 60_000

export interface Conversion {
  input: string
  /** Never guessed from the content: a playlist in disguise would make FFmpeg open other files. */
  inputFormat: string
  options: string[]
  output: string
  outputFormat: string
}

const run = promisify(execFile)

async function packagedProgram(): Promise<string> {
  const { default: installer } = await import('@ffmpeg-installer/ffmpeg')
  return unpacked(installer.path)
}

/** Runs the configured FFmpeg, else the system's, else the packaged one, which is old. */
export async function convert(settings: Settings, conversion: Conversion): Promise<void> {
  const { input, inputFormat, options, output, outputFormat } = conversion
  const args = [
    ...['-nostdin', '-y', '-loglevel', 'error', '-protocol_whitelist', 'file'],
    ...['-f', inputFormat, '-i', `file:${input}`],
    ...options,
    ...['-f', outputFormat, `file:${output}`],
  ]
  const start = (program: string) =>
    run(program, args, { timeout: TIME_LIMIT_MS, windowsHide: true })

  try {
    await start(settings.RIDEVA_FFMPEG || 'ffmpeg')
  } catch (error) {
    if (settings.RIDEVA_FFMPEG || (error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
    await start(await packagedProgram())
  }
}
