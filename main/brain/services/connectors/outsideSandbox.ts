import { createHash } from 'node:crypto'

import type { ConnectorDiagnostics } from '#contract/connectors/diagnostics.ts'
import type { ManifestServer } from '#contract/plugins/manifest.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { ConnectorSettings } from '#store/connectors/connectorsRepo.ts'

import type { Brain } from '../../brain.ts'
import type { Found } from './connectors.ts'

/** Asks the person before a server's command runs with all that they may do. */
export class OutsideSandbox {
  readonly #brain: Brain

  constructor(brain: Brain) {
    this.#brain = brain
  }

  /** Of a command that runs outside already: each start asks, since the person sees no other sign of it. */
  async confirmStart({ connector: { settings }, server }: Found): Promise<Pick<ConnectorSettings, 'outsideSandbox'>> {
    if (settings.outsideSandbox === undefined || server.transport !== 'stdio') return {}
    await this.#ask(server, 'connector_confirmation_cancelled')
    return { outsideSandbox: commandDigest(server) }
  }

  /** Gives the digest of the command that the person agreed to. */
  async confirm(server: ManifestServer): Promise<string> {
    if (server.transport !== 'stdio') throw new RpcError(RpcErrorCodes.invalidParams, 'outside_sandbox_unsupported')
    await this.#ask(server, 'outside_sandbox_cancelled')
    return commandDigest(server)
  }

  diagnose({ connector: { settings }, server }: Found): ConnectorDiagnostics {
    const { outsideSandbox, startFailure } = settings
    const isLocal = server.transport === 'stdio'
    const wasDenied = startFailure?.reason === 'sandbox_denied' && !startFailure.outsideSandbox
    return {
      outsideSandbox: !isLocal ? 'unsupported' : outsideSandbox === undefined ? 'available' : 'chosen',
      needsReconfirm: isLocal && outsideSandbox !== undefined && outsideSandbox !== commandDigest(server),
      ...(wasDenied && { suggestion: 'denied' }),
      ...(startFailure && { lastFailure: startFailure }),
    }
  }

  async #ask({ command, args, networkDomains }: Extract<ManifestServer, { transport: 'stdio' }>, refusal: string): Promise<void> {
    const { approved } = await this.#brain.host.connectors.confirm({ command, args, mode: 'outside_sandbox', networkDomains })
    if (!approved) throw new RpcError(RpcErrorCodes.cancelled, refusal)
  }
}

/** Of all that decides what runs. */
export function commandDigest(server: ManifestServer): string {
  const { command, args, env, cwd = null } = server.transport === 'stdio' ? server : { command: '', args: [], env: {} }
  return createHash('sha256').update(JSON.stringify([command, args, Object.entries(env).sort(([a], [b]) => (a < b ? -1 : 1)), cwd])).digest('hex')
}
