import { bridge } from './services/bridge'

bridge.send('appReady', true)
