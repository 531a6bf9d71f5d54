import { stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, join } from 'node:path'

import type { PolicyReason } from '#contract/approvals/reasons.ts'
import type { PermissionsSettings } from '#contract/permissions/settings.ts'
import type { CommandAnalysis } from '#platform/commandLine/analyze.ts'

/** A command that needs Docker: where it finds the one that the person chose, or why it may not. */
export type DockerCommand = { readonly host: string; readonly refusal?: undefined } | { readonly refusal: PolicyReason }

interface Order {
  readonly runtime: PermissionsSettings['dockerRuntime']
  readonly usesSecrets: boolean
}

/** These lead to another Docker than the one that the person chose. */
const ELSEWHERE = /^(?:-H|-c|--host|--context|--config|--tls)/

/**
 * Docker can do all that the person may on this computer, so it takes the person's word each time, and a line that is that
 * one call: a card has to say everything that runs.
 */
export async function dockerCommandOf({ commands, literalCommand, fileRedirect }: CommandAnalysis, { runtime = 'disabled', usesSecrets }: Order, home = homedir()): Promise<DockerCommand | undefined> {
  const call = commands.find(({ program }) => /^docker(?:-compose)?$/.test(basename(program)))
  if (!call) return undefined
  if (runtime === 'disabled') return { refusal: 'docker_permission_required' }
  if (!literalCommand || fileRedirect) return { refusal: 'docker_unsupported' }
  if (usesSecrets) return { refusal: 'docker_secret_unsupported' }
  const action = call.args.findIndex((arg) => !arg.startsWith('-'))
  if (call.args.slice(0, action === -1 ? undefined : action).some((arg) => ELSEWHERE.test(arg))) return { refusal: 'docker_network_unsupported' }
  const socket = socketOf(runtime, home)
  const isThere = await stat(socket).then((found) => found.isSocket(), () => false)
  return isThere ? { host: `unix://${socket}` } : { refusal: 'docker_endpoint_unavailable' }
}

function socketOf(runtime: 'orbstack' | 'desktop' | 'engine', home: string): string {
  switch (runtime) {
    case 'orbstack':
      return join(home, '.orbstack/run/docker.sock')
    case 'desktop':
      return join(home, process.platform === 'darwin' ? '.docker/run/docker.sock' : '.docker/desktop/docker.sock')
    case 'engine':
      return '/var/run/docker.sock'
  }
}
