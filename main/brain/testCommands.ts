import { mkdir } from 'node:fs/promises'

import type { SandboxRules } from '#platform/sandbox/sandbox.ts'

import { defineService } from './brain.ts'
import { runs } from './engine/runs.ts'
import { noLeave } from './tools/wants.ts'
import { workplaceOf } from './tools/workplace.ts'

/** Allows every command in the Bot's own folder, with all that is public there; or without a sandbox. */
export const allowCommands = ({ isConfined = true } = {}) => defineService((brain) => {
  runs(brain).authorize = async (_, { request }) => {
    const { primary: cwd } = workplaceOf(brain, request)
    await mkdir(cwd, { recursive: true })
    const rules: SandboxRules = { cwd, writable: [cwd], hidden: [brain.dataDir], network: { allow: 'public' } }
    return { allow: true, leave: { ...noLeave, command: async () => ({ cwd, rules: isConfined ? rules : undefined }) } }
  }
  return {}
}, { isFirst: true })
