// As in start.js: a Node that is too old could not read the steps.
import './nodeVersion.js'

import('./testSteps.js')
