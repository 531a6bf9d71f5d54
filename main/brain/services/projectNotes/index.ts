/*
 * Builds the ProjectNotes service around the brain that it is handed.
 */
import { defineService } from '../../brain.ts'
import { ProjectNotes } from './projectNotes.ts'

export const services = defineService((brain) => new ProjectNotes(brain))
