/*
 * Turns what a package declares about its servers, together with the person's settings, into a
 * manifest. `templateOf` keeps the part of a bundle that this needs, and `packageServers` can then
 * be run again on it whenever a setting or the source changes. Each placeholder is replaced by a
 * plain value or by a reference to a secret, command paths are checked, and `serversOf` reads the
 * result.
 */
import { join, resolve } from 'node:path'

import * as z from 'zod'

import type { PluginBundle } from '#contract/plugins/bundle.ts'
import { type ImportConfig, pluginConfigFieldVisible } from '#contract/plugins/configField.ts'
import { secretReference } from '#contract/plugins/manifest.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { isInside } from '#platform/base/isInside.ts'
import type { InstalledPackage } from '#store/connectors/installationsRepo.ts'

import type { Brain } from '../../brain.ts'
import { keyPrefix } from '../connectors/keys.ts'
import { type ReadServers, serversOf } from './readServers.ts'

/** What a package's servers are made of, and its settings: both are needed again when a setting changes. */
type PackageTemplate = NonNullable<InstalledPackage['template']>

export const templateOf = ({ name, version, versionDeclared, description, mcpServers, config, applicationCard }: PluginBundle): PackageTemplate => ({
  name: applicationCard?.name.en ?? name, version, versionDeclared, description, servers: mcpServers, fields: config,
})

/** The secret that holds the value of a package's setting. */
export const settingKey = (id: string, key: string): string => (keyPrefix(id) + key.toUpperCase()).slice(0, 64)

/**
 * An entry that isn't an object counts as one without a command here, so that this check doesn't
 * throw on it; `serversOf` still gets the entry itself.
 */
const commands = z.array(z.looseObject({ command: z.unknown() }).catch({ command: undefined }))

/** The servers of a package as the person's settings make them. Secrets are named and not put in. */
export function packageServers({ dataDir }: Pick<Brain, 'dataDir'>, { name, version, versionDeclared, description, servers, fields }: PackageTemplate, id: string, config: ImportConfig): ReadServers {
  const known = new Map(fields.map((field) => [field.key, field]))
  const valueOf = (key: string, isCommand: boolean): string | undefined => {
    const field = known.get(key)
    if (!field) return undefined
    const isAsked = pluginConfigFieldVisible(field, fields, config)
    // The person's value counts only while the field is visible; otherwise the default does, and
    // then an empty text. With a default of 2 and nothing chosen, `${size}` becomes '2'.
    if (!field.sensitive) return String((isAsked ? config[key] : undefined) ?? field.default ?? '')
    if (!isAsked) return ''
    // Every program of this computer can read a command line.
    if (isCommand) throw new RpcError(RpcErrorCodes.pluginImportInvalid, 'connector_plugin_secret_reference_unsupported')
    return secretReference(settingKey(id, key))
  }
  const fill = (value: unknown, isCommand = false): unknown => {
    // A name that is no setting of the package stays as it is written, braces included.
    // `${secret:SHOP}` doesn't match at all because of the colon.
    if (typeof value === 'string') return value.replaceAll(/\$\{(?:user_config\.)?([A-Za-z_]\w{0,63})\}/g, (whole, key: string) => valueOf(key, isCommand) ?? whole)
    if (Array.isArray(value)) return value.map((each) => fill(each, isCommand))
    if (typeof value !== 'object' || value === null) return value
    // What stands under `command`, `args` or `url` is marked, and a list passes the mark on to its
    // items. A visible sensitive setting is refused there, while under `env` or `headers` it
    // becomes a reference.
    return Object.fromEntries(Object.entries(value).map(([key, each]) => [key, fill(each, key === 'command' || key === 'args' || key === 'url')]))
  }
  const root = join(dataDir, 'plugins', id)
  for (const { command } of commands.parse(Object.values(servers))) {
    const chosen = fill(command, true)
    // Only a command that a setting has altered is checked; a fixed one such as 'node' passes as
    // it is. A relative path counts from the package's own folder, so a filled '../tool' ends
    // beside it and is refused.
    if (chosen !== command && !isInside(root, resolve(root, String(chosen)))) throw new RpcError(RpcErrorCodes.pluginImportInvalid, 'Plugin command path must stay inside its installation root')
  }
  const filled = Object.fromEntries(Object.entries(servers).map(([server, configuration]) => [server, fill(configuration)]))
  const shown = name.slice(0, 200) || 'Plugin'
  const read = serversOf(filled, { id: shown, version: version.slice(0, 200), name: { zh: shown, en: shown }, description: { zh: description, en: description } })
  return { ...read, hasVersion: versionDeclared }
}
