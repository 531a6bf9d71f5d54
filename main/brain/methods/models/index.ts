/*
 * Answers questions about models from the provider services of one brain. Health comes back in the
 * order in which the models were asked about, and a refresh also tells when it finished.
 */
import { services as modelProviders } from '../../services/providers/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const { models, offers } = modelProviders(brain)
  return {
    'models.health': (asked) => asked.models.map((model) => models.health(model)),
    'models.refresh': async ({ providerId }) => ({ providerId, count: await offers.refreshNow(providerId), updatedAt: new Date().toISOString() }),
    'models.list': ({ availableOnly }) => models.list(availableOnly),
  }
})
