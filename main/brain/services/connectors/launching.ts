import { delimiter, join } from 'node:path'

import type { ManifestServer } from '#contract/plugins/manifest.ts'
import { findProgram } from '#platform/base/findProgram.ts'

import type { Brain } from '../../brain.ts'

export type StdioServer = Extract<ManifestServer, { transport: 'stdio' }>

const PACKAGE_RUNNERS = /^(?:npx|bunx|uvx|pipx)$/

export const programName = (command: string): string => (command.split(/[\\/]/).at(-1) ?? command).replace(/\.(?:exe|cmd|bat)$/i, '').toLowerCase()

/** Whether the first start may have to download the server. */
export function usesPackageRunner({ command, args }: Pick<StdioServer, 'command' | 'args'>): boolean {
  const name = programName(command)
  const [first, second] = args
  return PACKAGE_RUNNERS.test(name) || (name === 'npm' && first === 'exec') || (name === 'pnpm' && first === 'dlx') || (name === 'uv' && first === 'tool' && second === 'run')
}

/** The program's own Node.js stands in where none is installed. */
export const usesOwnNode = async ({ command }: Pick<StdioServer, 'command'>, path: string): Promise<boolean> =>
  command === 'node' && (await findProgram('node', path)) === undefined

/** How long a server gets for its start: more when it may have to be downloaded first. */
export const startupSeconds = (server: ManifestServer, chosen: number | undefined): number =>
  chosen ?? server.startupTimeoutSec ?? (server.transport === 'stdio' && usesPackageRunner(server) ? 180 : 60)

/** Where programs are: in the folders that the person named, where the terminal looks, and in the system's own. */
export const programPath = ({ store, activity }: Brain): string =>
  [...new Set([...(store.permissions.settings().pathEntries ?? []), ...activity.terminalPath, ...(process.env.PATH ?? '').split(delimiter)])].join(delimiter)

/** Where a connection's server keeps its files. */
export const connectionFolder = (dataDir: string, installationId: string, serverId: string): string =>
  join(dataDir, 'plugin-data', installationId, serverId.replaceAll(/[^\w-]/g, '_').slice(0, 60) || 'server')
