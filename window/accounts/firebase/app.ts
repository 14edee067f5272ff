// This folder holds the Firebase SDK. Reach it through `import()` only, to keep it out of start-up.
import { config } from '@window/services/config'
import { initializeApp } from 'firebase/app'

export const app = initializeApp(config.firebase)

export function hostAndPort(address: string): [host: string, port: number] {
  const { hostname, port } = new URL(address)
  return [hostname, Number(port)]
}
