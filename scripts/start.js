// A Node that is too old cannot even read the script that starts the application.
import './nodeVersion.js'

import('./launch.js')
