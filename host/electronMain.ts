/*
 * Starts the host on Electron, with a platform built from the settings.
 */
import { launch } from './launch'
import { createElectronPlatform } from './platform/electron/electronPlatform'

launch(({ settings }) => createElectronPlatform(settings))
