/*
 * Defines the service that builds `Receipts` from a brain.
 */
import { defineService } from '../../brain.ts'
import { Receipts } from './receipts.ts'

export const services = defineService((brain) => new Receipts(brain))
