import { defineService } from '../../brain.ts'
import { AutoChecks } from './autoChecks.ts'

export const services = defineService((brain) => new AutoChecks(brain))
