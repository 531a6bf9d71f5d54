import type { PolicyReason } from '#contract/approvals/reasons.ts'
import type { SshHostsSettings } from '#contract/permissions/sshHosts.ts'
import { shellWord } from '#platform/base/shellWord.ts'
import type { CommandAnalysis } from '#platform/commandLine/analyze.ts'

import { findSshHost, type SshPlaces, type SshTarget } from './sshHosts.ts'

/** A command that goes to a host of the person's SSH configuration: what runs in its place, or why it may not. */
export type SshCommand =
  | {
      readonly line: string
      readonly target: SshTarget
      /** The socket of the person's agent, if that has to open the key. */
      readonly agent?: string | undefined
      readonly refusal?: undefined
    }
  | { readonly refusal: PolicyReason }

/** These change nothing about where it goes and what it opens. */
const HARMLESS = /^-[46CTnqtvx]+$/

/**
 * The hosts that the person allowed are for commands that are one call of ssh: then nothing that a Bot wrote runs beside the
 * key. Everything else finds neither the configuration nor a key.
 */
export async function sshCommandOf(analysis: CommandAnalysis, settings: SshHostsSettings, places: () => SshPlaces, agentSocket = process.env.SSH_AUTH_SOCK): Promise<SshCommand | undefined> {
  const { literalCommand, fileRedirect, commands } = analysis
  const call = commands.find(({ program }) => /(?:^|\/)ssh$/.test(program))
  if (!call) return undefined
  const at = call.args.findIndex((word) => !word.startsWith('-'))
  const [, user, alias = ''] = /^(?:([^@]*)@)?(.*)$/s.exec(call.args[at] ?? '') ?? []
  const found = await findSshHost(alias, settings, places())
  if (!found) return undefined
  const { entry, target } = found
  if (!entry.enabled) return { refusal: 'host_ssh_not_enabled' }
  if (entry.status === 'needs_key') return { refusal: 'host_ssh_identity_required' }
  if (!target) return { refusal: 'host_ssh_unsupported_configuration' }
  if (!literalCommand || fileRedirect || !call.args.slice(0, at).every((option) => HARMLESS.test(option))) return { refusal: 'host_ssh_unsupported_syntax' }
  if (user !== undefined && user !== target.user) return { refusal: 'host_ssh_unsupported_target' }
  const agent = target.isLocked ? agentSocket : undefined
  if (target.isLocked && !agent) return { refusal: 'host_ssh_identity_required' }
  return { target, agent, line: lineFor(target, call.args.slice(at + 1), agent) }
}

function lineFor({ hostname, port, user, key, knownHosts }: SshTarget, remote: readonly string[], agent = 'none'): string {
  const options = {
    BatchMode: 'yes', StrictHostKeyChecking: 'yes', UserKnownHostsFile: `"${knownHosts}"`, GlobalKnownHostsFile: '/dev/null',
    UpdateHostKeys: 'no', IdentitiesOnly: 'yes', IdentityAgent: agent === 'none' ? agent : `"${agent}"`, ClearAllForwardings: 'yes', ConnectTimeout: '20',
  }
  const args = [
    '-F', 'none', '-T', ...Object.entries(options).flatMap(([name, value]) => ['-o', `${name}=${value}`]),
    '-i', key, '-p', String(port), ...(user === undefined ? [] : ['-l', user]), '--', hostname, ...remote,
  ]
  // The sandbox says there how SSH gets out of it.
  return `eval "exec \${GIT_SSH_COMMAND:-ssh} "${shellWord(args.map(shellWord).join(' '))}`
}
