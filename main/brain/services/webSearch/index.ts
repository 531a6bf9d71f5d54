/*
 * Makes web search a service, built from the Brain given.
 */
import { defineService } from '../../brain.ts'
import { WebSearch } from './webSearch.ts'

export const services = defineService((brain) => new WebSearch(brain))
