/*
 * Creates the service that lists drawing models and makes pictures.
 */
import { defineService } from '../../brain.ts'
import { Images } from './images.ts'

export const services = defineService((brain) => new Images(brain))
