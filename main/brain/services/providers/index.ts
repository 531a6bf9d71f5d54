/*
 * Builds Offers on Providers and Models on both; they share one Providers, whose changes reach the
 * two others.
 */
import { defineService } from '../../brain.ts'
import { Models } from './models.ts'
import { Offers } from './offers.ts'
import { Providers } from './providers.ts'

export const services = defineService((brain) => {
  const providers = new Providers(brain)
  const offers = new Offers(brain, providers)
  return { providers, offers, models: new Models(providers, offers) }
})
