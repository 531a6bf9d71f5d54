import { services as modelProviders } from '../../services/providers/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const { models } = modelProviders(brain)
  return {
    'models.health': (asked) => asked.models.map((model) => models.health(model)),
    'models.list': ({ availableOnly }) => models.list(availableOnly),
  }
})
