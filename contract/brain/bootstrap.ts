import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'

const text = z.string().min(1)

/** The folders of the login shell's PATH. */
export const TerminalPathSchema = z.array(z.string().min(1).check(maxLength(4096))).max(256)

/** What the owner sends a brain first, together with its five ports. */
export const BrainBootstrapSchema = z.strictObject({
  dataDir: text,
  /** The data folder as the person chose it. */
  dataDirDisplayPath: text.optional(),
  resourcesDir: text,
  version: text,
  platform: z.enum(['darwin', 'win32', 'linux']),
  dev: z.boolean(),
  /** The brain serves an owner that runs apart from the interface, so that none is attached at first. */
  independent: z.boolean().optional(),
  terminalPath: TerminalPathSchema.optional(),
})
export type BrainBootstrap = z.infer<typeof BrainBootstrapSchema>

export const BrainTerminalPathSchema = z.strictObject({ type: z.literal('terminal_path'), path: TerminalPathSchema })

export const BrainStartupProgressSchema = z.strictObject({
  type: z.literal('startup-progress'),
  phase: z.string().check(maxLength(64)).regex(/^[a-z][a-z0-9_.-]*$/),
})
