import { defineService } from '../../brain.ts'
import { Models } from './models.ts'
import { Offers } from './offers.ts'
import { Providers } from './providers.ts'

export const services = defineService((brain) => {
  const providers = new Providers(brain)
  return { providers, models: new Models(providers, new Offers(brain, providers)) }
})
