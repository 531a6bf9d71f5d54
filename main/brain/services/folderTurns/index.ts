/*
 * Makes `FolderTurns` a service, so that callers share one queue.
 */
import { defineService } from '../../brain.ts'
import { FolderTurns } from './folderTurns.ts'

export const services = defineService(() => new FolderTurns())
