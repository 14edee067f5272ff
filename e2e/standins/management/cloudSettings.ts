/*
 * Answers the calls that switch a linked journal's two tokens and set up or verify its reminder,
 * and serves a small captcha script. The four changes share one local helper: it finds the user's
 * journal by `linkedAccountId`, lets a callback work out the changed fields, and keeps them in the
 * functions service's `cloudFields`. A reminder has to be set up before it can be verified.
 */
import { randomUUID } from 'node:crypto'
import { FUNCTIONS_PATHS } from '@window/accounts/clients/paths'
import type { CloudAccount } from '@window/services/sessionState'
import { bytesResponse, ok, refuse } from '../frame/exchange'
import type { StandInServer } from '../frame/server'
import type { FunctionsService } from '../functionsService'

export const CAPTCHA_SCRIPT_PATH = '/captcha/api.js'
/** What every confirmation mail would hold. */
export const REMINDER_CODE = '481516'

/**
 * The token depends on the action alone: `login` gives `captcha-login`, the value that the
 * reminder route compares.
 */
const CAPTCHA_CLIENT = `grecaptcha = {
  ready: (callback) => callback(),
  execute: (key, { action }) => 'captcha-' + action,
}`

/** The e-mail token, the automation token and the reminder of each linked journal. */
export function routeCloudSettings(server: StandInServer, functions: FunctionsService): void {
  function route<Body>(
    path: string,
    change: (body: Body, cloud: CloudAccount) => Partial<CloudAccount>,
  ): void {
    functions.route<Body & { linkedAccountId: string }>(path, (user, body) => {
      const id = body.linkedAccountId
      const cloud = functions.cloudsOf(user).find(({ linkedAccountId }) => linkedAccountId === id)
      // An unknown id is refused here, before anything is stored under it.
      const changes = change(body, cloud ?? refuse('account_not_found', 404))
      // Earlier changes stay unless the new ones name the same field, so both tokens can be on at
      // once.
      functions.cloudFields.set(id, { ...functions.cloudFields.get(id), ...changes })
      return ok({ ...cloud, ...changes })
    })
  }

  // The last 12 characters of a UUID are its final group, without a hyphen. Switching off gives an
  // explicit undefined, which overwrites the earlier token in the merge.
  const tokenFor = ({ enable }: { enable: boolean }) =>
    enable ? randomUUID().slice(-12) : undefined
  type Switch = Parameters<typeof tokenFor>[0]
  route<Switch>(FUNCTIONS_PATHS.enableEmailToken, (body) => ({ emailToken: tokenFor(body) }))
  route<Switch>(FUNCTIONS_PATHS.enableZapierToken, (body) => ({ zapierToken: tokenFor(body) }))

  type Reminder = { emailLower: string; hour: number; token?: string }
  route<Reminder>(FUNCTIONS_PATHS.setUpReminder, ({ emailLower, hour, token }, cloud) => {
    // A negative hour needs no captcha token.
    if (hour >= 0 && token !== 'captcha-login') refuse('invalid_captcha', 403)
    const before = cloud.emailNotification
    // A new hour for the same address keeps the verification; a new address loses it.
    const verified = !!before?.verified && before.emailLower === emailLower
    return { emailNotification: { emailLower, hour, verified } }
  })
  route<{ verificationCode: string }>(FUNCTIONS_PATHS.verifyReminder, (body, cloud) => {
    if (!cloud.emailNotification || body.verificationCode !== REMINDER_CODE) refuse('invalid_code')
    return { emailNotification: { ...cloud.emailNotification, verified: true } }
  })

  server.route('GET', CAPTCHA_SCRIPT_PATH, () =>
    bytesResponse(Buffer.from(CAPTCHA_CLIENT), 'text/javascript'),
  )
}
