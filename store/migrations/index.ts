import type { Migration } from './migration.ts'
import { bots } from './schema/bots.ts'
import { execution } from './schema/execution.ts'
import { files } from './schema/files.ts'
import { groups } from './schema/groups.ts'
import { memory } from './schema/memory.ts'
import { messages } from './schema/messages.ts'
import { modelProviders } from './schema/modelProviders.ts'
import { runs } from './schema/runs.ts'
import { search } from './schema/search.ts'
import { topics } from './schema/topics.ts'

export const migrations: readonly Migration[] = [bots, topics, messages, runs, execution, groups, memory, files, search, modelProviders]
