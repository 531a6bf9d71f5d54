import { readFile, stat } from 'node:fs/promises'
import { basename } from 'node:path'

import * as z from 'zod'

import { FILE_LIMIT } from '#contract/attachments/limits.ts'

import { addToReply } from '../../engine/attachments.ts'
import { files as words } from '../../words/files.ts'
import { pathText } from '../pathText.ts'
import { defineTool } from '../tool.ts'

export const tools = {
  send_file: defineTool({
    group: 'files',
    description: 'Put a file into your reply, so that the person can open and keep it as it is now.',
    schema: z.strictObject({ path: pathText }),
    policy: { category: 'read_file', operation: 'send', wants: ({ path }) => ({ reads: [path] }) },
    attributes: { readOnly: true },
  }, (brain, run) => async ({ path: wanted }, { leave }) => {
    const path = await leave.path(wanted)
    const found = await stat(path)
    if (!found.isFile()) throw new Error(words.noFile)
    if (found.size > FILE_LIMIT) throw new Error(words.tooLargeToSend(FILE_LIMIT / 1024 / 1024))
    const { name } = await addToReply(brain, run, { name: basename(path), bytes: await readFile(path) })
    return words.sent(name)
  }),
}
