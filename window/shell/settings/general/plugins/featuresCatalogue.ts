/*
 * Completes the plain feature cards with what can be derived from their slug: a slug 'x' gives the
 * path '/plugins/x', which is also the folder of its pictures. A card without a picture gets a
 * falsy iconUrl.
 */
import { config } from '@window/services/config'
import { featureCards } from './featureCards'

export const featuresCatalogue = featureCards.map(({ slug, hasPicture, ...card }) => {
  const path = `/plugins/${slug}`
  return {
    ...card,
    path,
    iconUrl: hasPicture && `${config.assetsBaseUrl}${path}/icon.png`,
    screenshots: [`${config.assetsBaseUrl}${path}/screenshot.png`],
    author: { name: 'Rideva' },
  }
})

export type PluginCard = (typeof featuresCatalogue)[number]
