import { connections as words } from '../../words/connections.ts'
import { defineService } from '../../brain.ts'
import { services as factsOf } from '../facts/index.ts'
import { usableConnections } from './availability.ts'
import { Connectors } from './connectors.ts'

export const services = defineService((brain) => {
  const connectors = new Connectors(brain)
  factsOf(brain).addBlock('connections', ({ request: { bot, cause } }) => {
    const usable = usableConnections(brain, connectors, bot.id, cause?.groupId ?? undefined)
    return words.usable(usable.map(({ name }) => name))
  })
  return connectors
})
