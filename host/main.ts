/*
 * Starts the host on the Chromium platform, configured from its launch settings.
 */
import { launch } from './launch'
import { createChromiumPlatform } from './platform/chromium/chromiumPlatform'

launch(({ config, settings }) => createChromiumPlatform(config.isProduction, settings))
