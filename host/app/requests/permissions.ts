/*
 * Asks the operating system for biometric confirmation and for media permissions. The answers keep
 * two cases apart: null means the system does not offer the service, while false means it was
 * refused or failed. The first three functions take the platform directly, and the last one puts
 * its check behind a channel.
 */
import { z } from 'zod'
import type { DesktopPlatform } from '../../platform/desktopPlatform'
import type { HostContext } from '../context'

export async function promptTouchId({ app, biometrics }: DesktopPlatform, message: string) {
  if (app.os !== 'darwin') return null
  try {
    await biometrics.promptTouchId(message)
    console.log('You have successfully authenticated with Touch ID!')
    return true
  } catch (error) {
    console.error(error)
    return false
  }
}

export async function askForMediaAccess({ app, mediaAccess }: DesktopPlatform, type: string) {
  if (app.os !== 'darwin') return null
  // An unknown type counts as a refusal here, so 'screen' gets false although getMediaAccessStatus
  // accepts it.
  if (type !== 'microphone' && type !== 'camera') return false
  try {
    console.log('askForMediaAccess', type)
    const isGranted = await mediaAccess.ask(type)
    console.log('askForMediaAccess result', type, isGranted)
    return isGranted
  } catch (error) {
    console.error(error)
    return false
  }
}

export function getMediaAccessStatus({ app, mediaAccess }: DesktopPlatform, type: string) {
  // Only Linux is left out, so Windows reports a status even though askForMediaAccess answers null
  // there.
  if (app.os === 'linux') return null
  if (type !== 'microphone' && type !== 'camera' && type !== 'screen') return null
  try {
    const status = mediaAccess.status(type)
    console.log('getMediaAccessStatus', type, status)
    return status
  } catch (error) {
    console.error(error)
    return null
  }
}

export function registerWindowsHelloChannel({ channels, platform }: HostContext): void {
  const { app, biometrics } = platform
  const argument = z.object({ key: z.string(), message: z.string().optional() })

  async function verifyWithWindowsHello({ key, message }: z.infer<typeof argument>) {
    // The order matters: hasWindowsHello is asked on Windows only.
    if (app.os !== 'win32' || !(await biometrics.hasWindowsHello())) return null
    // Another key, or a missing or empty message, gives undefined without any prompt, which
    // callers can tell from null and false.
    if (key !== 'verify' || !message) return undefined
    const isVerified = await biometrics.verifyWithWindowsHello(message)
    console.log(isVerified ? 'User verified' : 'User rejected verification')
    return isVerified
  }

  // The handler has no try block of its own. A rejected verification becomes the channel's failure
  // value, false, so it can never read as a success.
  channels.handle(
    'renderer->main:handleMicrosoftPassport',
    { argument, failure: false },
    verifyWithWindowsHello,
  )
}
