/*
 * Makes `Facts` a service, built with its brain and marked `isFirst`.
 */
import { defineService } from '../../brain.ts'
import { Facts } from './facts.ts'

export const services = defineService((brain) => new Facts(brain), { isFirst: true })
