import { defineService } from '../../brain.ts'
import { Evidence } from './evidence.ts'

export const services = defineService((brain) => new Evidence(brain))
