import { defineService } from '../../brain.ts'
import { Continuations } from './continuations.ts'

export const services = defineService((brain) => new Continuations(brain), { isFirst: true })
