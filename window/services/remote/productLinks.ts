import { config } from '../config'

/** The product's pages on the web. */
export const productLinks = {
  privacy: `${config.websiteUrl}/policy`,
  terms: `${config.websiteUrl}/termsGeneral`,
  forgottenPasscode: `${config.helpDeskUrl}/articles/forgotten-passcode`,
  selfHosting: `${config.helpDeskUrl}/articles/self-hosted-sync-drive`,
  /** The web site forwards to the account on the network, which may move. */
  social: (network: string) => `${config.websiteUrl}/social/${network.toLowerCase()}`,
}
