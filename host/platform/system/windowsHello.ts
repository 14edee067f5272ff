/*
 * Asks Windows Hello through PowerShell scripts: `verifierScript` wraps one asynchronous call,
 * `runPowerShell` runs it, and the printed result name is compared with the single one that means
 * success.
 */
import type { Biometrics } from '../desktopPlatform'
import { runPowerShell } from './programs'

const NAMESPACE = 'Windows.Security.Credentials.UI'

/** Awaits a call of `UserConsentVerifier` and prints the name of its result. */
function verifierScript(call: string, resultType: string): string {
  // PowerShell cannot await a Windows Runtime operation, so reflection finds the generic `AsTask`,
  // and `.Result` blocks until the task is done.
  return `Add-Type -AssemblyName System.Runtime.WindowsRuntime
    $verifier = [${NAMESPACE}.UserConsentVerifier, ${NAMESPACE}, ContentType = WindowsRuntime]
    $asTask = [System.WindowsRuntimeSystemExtensions].GetMethods() | Where-Object {
      $_.Name -eq 'AsTask' -and $_.GetParameters().Count -eq 1 -and
      $_.GetParameters()[0].ParameterType.Name -eq 'IAsyncOperation\`1'
    } | Select-Object -First 1
    $operation = $verifier::${call}
    $asTask.MakeGenericMethod([${NAMESPACE}.${resultType}]).Invoke($null, @($operation)).Result`
}

export const windowsHello: Pick<Biometrics, 'hasWindowsHello' | 'verifyWithWindowsHello'> = {
  async hasWindowsHello() {
    const script = verifierScript('CheckAvailabilityAsync()', 'UserConsentVerifierAvailability')
    // A script that fails counts as unavailable, whereas a failure in `verifyWithWindowsHello`
    // rejects.
    return (await runPowerShell(script).catch(() => '')) === 'Available'
  },
  async verifyWithWindowsHello(message) {
    // Only the variable's name is in the script; the message itself travels in the environment.
    const call = 'RequestVerificationAsync($env:HELLO_MESSAGE)'
    const script = verifierScript(call, 'UserConsentVerificationResult')
    return (await runPowerShell(script, { HELLO_MESSAGE: message })) === 'Verified'
  },
}
