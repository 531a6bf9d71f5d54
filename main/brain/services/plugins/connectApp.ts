/*
 * Turns a choice from the list of built-in apps into an installed package with one HTTP server.
 * The installation id is settled first, because the name of the key is made from it and the
 * manifest refers to that name. Then the key is stored, the package is installed if it is new, and
 * the connection is started or restarted last.
 */
import { randomUUID } from 'node:crypto'

import { apps } from '#builtin/apps/apps.ts'
import type { BuiltinAppConnect, ConnectorAppMethods } from '#contract/connectors/apps.ts'
import { connectorEndpointSite } from '#contract/permissions/site.ts'
import { type ConnectorManifest, secretReference } from '#contract/plugins/manifest.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { ResultInput } from '#contract/rpc/tables.ts'

import type { Brain } from '../../brain.ts'
import { services as connectorsOf } from '../connectors/index.ts'
import { keyPrefix } from '../connectors/keys.ts'
import type { Plugins } from './plugins.ts'

type Connected = ResultInput<typeof ConnectorAppMethods, 'apps.connect'>

/** Connects an app by its maker's own server. One that was connected before gets the new key, and no second connection. */
export async function connectApp(brain: Brain, plugins: Plugins, { appId, mode: modeId, enable, token }: BuiltinAppConnect): Promise<Connected> {
  const app = apps.find(({ id }) => id === appId)
  const mode = app?.modes.find(({ id }) => id === modeId)
  if (!app || !mode) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_app')
  if (mode.auth === 'bearer' && !token) throw new RpcError(RpcErrorCodes.invalidParams, 'connector_paste_keyRequired')
  const connectors = connectorsOf(brain)
  const { store } = brain
  // An earlier connection of the app lends its installation id, so the new key gets the same name
  // and replaces the old one.
  const known = store.connectors.list({ builtin: true, limit: 100 }).find((connector) => connector.appId === appId)
  const id = known?.installationId ?? randomUUID()
  const keyName = `${keyPrefix(id)}TOKEN`
  // Stored before any install or restart below, so that a server started there finds it. Spaces
  // and line breaks around a pasted key are cut off.
  if (mode.auth === 'bearer' && token) await connectors.keys.set(keyName, token.trim())
  if (!known) plugins.install(id, { manifest: manifestOf(app, mode.auth === 'bearer' ? keyName : undefined), config: {}, skillCount: 0 }, { enable, networkDomains: {}, appId })
  const [connector] = store.connectors.of(id)
  if (!connector) throw new TypeError('An app without a connection')
  // A connection that is already on is restarted to take up the new key, whatever `enable` says;
  // `enable: false` doesn't switch it off.
  if (known?.settings.enabled) connectors.restartNow(connector.id)
  else if (enable) await connectors.setEnabled({ id: connector.id, expectedRevision: connector.revision }, true)
  return { installation: plugins.shown(plugins.get(id)), connectors: [connectors.shown(connectors.get(connector.id).connector)] }
}

/**
 * `keyName` decides the whole form of sign-in: without one the server is 'oauth' with no header,
 * with one it is 'bearer'. The header holds only a reference to the secret, never the key.
 */
function manifestOf({ id, name, description, url }: (typeof apps)[number], keyName: string | undefined): ConnectorManifest {
  return {
    schemaVersion: 1, id, version: '1', name, description,
    servers: [{
      id, transport: 'http', url, networkDomains: [connectorEndpointSite(new URL(url))],
      headers: keyName === undefined ? {} : { Authorization: `Bearer ${secretReference(keyName)}` },
      auth: { kind: keyName === undefined ? 'oauth' : 'bearer', secretNames: keyName === undefined ? [] : [keyName] },
    }],
  }
}
