import { randomUUID } from 'node:crypto'
import { join } from 'node:path'

/** Where a Bot's skills lie, each in a folder of its own. The Bot reads them and runs what they bring, and never writes there. */
export const skillsFolder = (dataDir: string, botId: string): string => join(dataDir, 'bots', botId, 'skills')

/** Where copies wait that no skill has taken over yet, one folder for each time that the program runs. */
export const waitingFolders = (dataDir: string): string => join(dataDir, 'skills')

export const CURRENT = randomUUID()

export const waitingFolder = (dataDir: string): string => join(waitingFolders(dataDir), CURRENT)
