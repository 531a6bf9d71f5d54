/*
 * Wraps defineTool for tools that work on files. Each call gets the WorkFiles of its run from the
 * workplace service, and failures with a known code are reworded for the model.
 */
import type * as z from 'zod'

import type { ToolResult } from '#platform/agent/extension.ts'
import { ExecError } from '#platform/base/execError.ts'
import { errorCode } from '#platform/base/systemError.ts'

import type { Brain } from '../brain.ts'
import { services as workplaceOf } from '../services/workplace/index.ts'
import type { WorkFiles } from '../services/workplace/workFiles.types.ts'
import { files as words } from '../words/files.ts'
import { defineTool, type Tool, type ToolOptions } from './tool.ts'

/** A tool that works on the run's files, wherever these are. */
export function defineFileTool<Schema extends z.ZodType>(
  definition: ToolOptions<Schema>,
  work: (files: WorkFiles, input: z.output<Schema>, around: { readonly brain: Brain; readonly signal: AbortSignal }) => Promise<string | ToolResult>,
): Tool {
  return defineTool(definition, (brain, run) => async (input, call) => {
    try {
      // The await keeps a rejected promise inside this try; returned bare, it would skip the
      // rewording below.
      return await work(workplaceOf(brain).files(run, call), input, { brain, signal: call.signal })
    } catch (error) {
      const reason = error instanceof ExecError ? words.byExecCode[error.code] : words.bySystemCode[errorCode(error) ?? '']
      // A code without wording passes the original error on unchanged; a reworded one keeps it as
      // the cause.
      throw reason === undefined ? error : new Error(reason, { cause: error })
    }
  })
}
