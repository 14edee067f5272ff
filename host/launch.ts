import { readLaunchSettings } from './app/launchSettings'
import { startHost } from './app/startHost'
import { startFailureText } from './disk/unwritable'
import { features } from './features'
import type { DesktopPlatform } from './platform/desktopPlatform'
import { scriptedDialogs } from './platform/scriptedDialogs'

type LaunchSettings = ReturnType<typeof readLaunchSettings>

/** Starts the host on a runtime's platform. Each runtime has an entry script that calls this. */
export function launch(createPlatform: (launchSettings: LaunchSettings) => DesktopPlatform): void {
  const launchSettings = readLaunchSettings()
  const platform = createPlatform(launchSettings)
  const answersFile = launchSettings.settings.RIDEVA_DIALOG_ANSWERS
  if (answersFile) platform.dialogs = scriptedDialogs(answersFile)

  // With its terminal gone, logging that failure would fail again without end.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})
  process.on('uncaughtException', (error) => console.error(error))
  startHost({ platform, features, ...launchSettings }).catch((error: Error) =>
    platform.app.abort(startFailureText(error, platform.app.userDataFolder)),
  )
}
