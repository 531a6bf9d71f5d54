/*
 * Gives the path of the database file in a data folder.
 */
import { join } from 'node:path'

import { DATABASE_FILE } from '#contract/wire/databaseFiles.ts'

export const databaseFile = (dataFolder: string): string => join(dataFolder, DATABASE_FILE)
