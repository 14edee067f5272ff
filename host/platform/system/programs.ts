import { execFile, type ExecFileOptions } from 'node:child_process'
import { promisify } from 'node:util'

/** What the program printed. Rejects when it is missing (`ENOENT`) or fails. */
export async function runProgram(
  command: string,
  args: string[],
  options: Pick<ExecFileOptions, 'env' | 'signal'> = {},
): Promise<string> {
  const { stdout } = await promisify(execFile)(command, args, { ...options, windowsHide: true })
  return stdout.trim()
}

/** Values reach the script as environment variables, so that none can be read as code. */
export function runPowerShell(
  script: string,
  values: Record<string, string> = {},
  signal?: AbortSignal,
): Promise<string> {
  const whole = `[Console]::OutputEncoding = [Text.Encoding]::UTF8\n${script}`
  const encoded = Buffer.from(whole, 'utf16le').toString('base64')
  return runProgram('powershell.exe', ['-NoProfile', '-STA', '-EncodedCommand', encoded], {
    env: { ...process.env, ...values },
    signal,
  })
}
