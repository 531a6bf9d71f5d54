/*
 * Builds the tools that read code on top of `defineFileTool`, giving them one group, one read
 * policy and the same deferred offer. A tool brings its description, its schema and a `work`
 * function that returns plain text; that text is then wrapped in a result that says how the code
 * was analysed.
 */
import type * as z from 'zod'

import type { CodeAnalysis } from '#contract/tools/toolCall.ts'
import type { ToolResult } from '#platform/agent/extension.ts'
import type { CodeSymbol } from '#platform/code/symbols.ts'

import type { Brain } from '../brain.ts'
import { services as codeOf } from '../services/code/index.ts'
import type { WorkFiles } from '../services/workplace/workFiles.types.ts'
import { defineFileTool } from './fileTool.ts'
import type { Tool } from './tool.ts'

const codeAnalysis: CodeAnalysis = { engine: 'tree-sitter', approximate: true }

/** The names in a file, if it is code. */
export type Outline = (path: string) => Promise<readonly CodeSymbol[] | undefined>

/** A tool that finds its way through programs. It is offered once somebody asks for its group. */
export function defineCodeTool<Schema extends z.ZodType<{ path: string }>>(
  definition: { readonly description: string; readonly schema: Schema },
  work: (files: WorkFiles, input: z.output<Schema>, outline: Outline) => Promise<string>,
): Tool {
  // The schema has to have a `path`, because that is what the policy asks to read.
  return defineFileTool({
    ...definition,
    group: 'code',
    policy: { category: 'read_file', operation: 'read', wants: ({ path }) => ({ reads: [path] }) },
    attributes: { readOnly: true },
    parallel: true,
    exposure: 'deferred',
  }, async (files, input, { brain, signal }): Promise<ToolResult> => {
    const text = await work(files, input, outlineOf(brain, files, signal))
    return { content: [{ type: 'text', text }], details: { codeAnalysis } }
  })
}

/**
 * Binds the call's signal, so that a tool passes just a path and an abort still reaches the
 * outline.
 */
const outlineOf = (brain: Brain, files: WorkFiles, signal: AbortSignal): Outline => (path) => codeOf(brain).outline(files, path, signal)
