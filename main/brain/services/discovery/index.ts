import { defineService } from '../../brain.ts'
import { Discovery } from './discovery.ts'

export const services = defineService((brain) => new Discovery(brain))
