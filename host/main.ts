import { launch } from './launch'
import { createChromiumPlatform } from './platform/chromium/chromiumPlatform'

launch(({ config }) => createChromiumPlatform(config.isProduction))
