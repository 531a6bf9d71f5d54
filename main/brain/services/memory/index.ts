/*
 * Creates the memory service and adds a `memory` block that `recall` fills for a run.
 */
import { defineService } from '../../brain.ts'
import { services as factsOf } from '../facts/index.ts'
import { Memories } from './memories.ts'
import { recall } from './recall.ts'

export const services = defineService((brain) => {
  factsOf(brain).addBlock('memory', (run) => recall(brain, run))
  return new Memories(brain)
})
