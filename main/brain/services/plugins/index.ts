/*
 * Makes the `Plugins` of a brain available as a service.
 */
import { defineService } from '../../brain.ts'
import { Plugins } from './plugins.ts'

export const services = defineService((brain) => new Plugins(brain))
