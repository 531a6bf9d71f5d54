/*
 * Keeps the life of an imported package: preview, import, settings, newer source, switching and
 * removal. `import` takes a preview only as it was shown, stores its files and keys, and hands
 * over to `install`, which creates the installation with one connection for each server. Later
 * changes build a new manifest from the stored template and go through `replace`. Revisions guard
 * changes to what is installed, and digests guard the import. The preview's id becomes the
 * installation's id, on which the names of its keys depend.
 */
import { randomUUID } from 'node:crypto'

import { cutText } from '#contract/common/text.ts'
import { newConnectionDefaults } from '#contract/connectors/access.ts'
import { MAX_CONNECTOR_NAME } from '#contract/connectors/connector.ts'
import type { DiscoverySourceId } from '#contract/discovery/source.ts'
import { ClaudePluginBundleSchema } from '#contract/plugins/bundle.ts'
import { type ImportConfig, missingPluginConfigValue, pluginConfigFieldVisible } from '#contract/plugins/configField.ts'
import type { PluginInstallation, PluginSummary } from '#contract/plugins/installation.ts'
import type { ConnectorManifest, ManifestServer } from '#contract/plugins/manifest.ts'
import type { ImportPreview, ImportSource, PluginMethods, PluginSettingsMethods } from '#contract/plugins/methods.ts'
import { SafeSecretSchema } from '#contract/providers/values.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Params, Result, ResultInput } from '#contract/rpc/tables.ts'
import type { InstalledPackage, Installation } from '#store/connectors/installationsRepo.ts'

import type { Brain } from '../../brain.ts'
import { services as connectorsOf } from '../connectors/index.ts'
import { packageServers, settingKey, templateOf } from './packageServers.ts'
import { type Preview, Previews } from './previews.ts'
import { importRefusal } from './refusal.ts'
import { takeKeys, withPlain } from './takeKeys.ts'

type Import = Params<typeof PluginMethods, 'plugins.import'>
type Imported = ResultInput<typeof PluginMethods, 'plugins.import'>
type Settings = Result<typeof PluginSettingsMethods, 'plugins.settings'>
type SettingsChange = Params<typeof PluginSettingsMethods, 'plugins.updateSettings'>

/**
 * `appId` is set for a built-in app alone, and it decides the source kind of the installation and
 * the kind of its connections.
 */
interface NewConnections extends Pick<Import, 'enable' | 'networkDomains'> {
  readonly appId?: string
}

/** What the person has imported: first looked at, then installed as it was seen. */
export class Plugins {
  readonly previews: Previews
  readonly #brain: Brain

  constructor(brain: Brain) {
    this.#brain = brain
    this.previews = new Previews(brain)
  }

  preview(source: ImportSource, from?: DiscoverySourceId): Promise<ImportPreview> {
    return this.previews.make(source, from)
  }

  /**
   * Checks everything first, then writes files, keys and records in that order, and undoes them
   * together if one fails. What follows the `try` block is no longer undone: a connection that
   * can't be switched on leaves the package imported.
   */
  async import({ previewId, expectedDigest, enable, config, plainFields = [], useSavedKeys, networkDomains }: Import): Promise<Imported> {
    const preview = this.previews.get(previewId)
    if (preview.isImported) throw new RpcError(RpcErrorCodes.pluginImportCommitted, 'plugin_import_committed')
    if (preview.shown.digest !== expectedDigest) throw new RpcError(RpcErrorCodes.connectorStale, 'connector_stale')
    const { source, held, savedKeys, shown } = preview
    // The manifest was made with the plain settings of the preview, so other ones need a new
    // preview. Sensitive values are left out of this comparison and may come with the import.
    const isChanged = source?.bundle.config.some(({ key, sensitive }) => !sensitive && config[key] !== preview.config[key])
    if (isChanged) throw new RpcError(RpcErrorCodes.connectorStale, 'connector_stale')
    const { store, host } = this.#brain
    if (savedKeys.length > 0 && !useSavedKeys) throw importRefusal('connector_paste_savedKeysConsent')
    // Looked up again now, since a saved secret may have been removed after the preview was made.
    if (savedKeys.some(({ names }) => names.some((name) => !store.userSecrets.get(name)?.hasValue))) throw importRefusal('connector_paste_savedKeysChanged')
    const typed = typedKeys(preview, config)
    // Found values that the person declared to be plain: they are not stored as keys but go to
    // `withPlain` with the manifest.
    const plain = new Map([...held].filter(([name]) => plainFields.includes(name)))

    // Taken before anything is waited for, so that a second call can't import the same.
    preview.isImported = true
    const connectors = connectorsOf(this.#brain)
    try {
      if (source) await host.connectors.materialize({ selectionId: source.selectionId, installationId: previewId, expectedDigest: source.sourceDigest, replace: false })
      // The keys are in place before `install` creates the connections whose manifest refers to
      // them.
      for (const [name, value] of [...held, ...typed]) if (!plain.has(name)) await connectors.keys.set(name, value)
      this.install(previewId, { ...packageOf(preview, config), manifest: withPlain(shown.manifest, plain) }, { enable, networkDomains })
    } catch (error) {
      // Opens the preview for another try. Keys and files are then taken away by the id that they
      // were written under; a failure to remove files is dropped, so that the caller gets the
      // first error.
      preview.isImported = false
      connectors.keys.removeOf(previewId)
      if (source) await connectors.removeFiles(previewId).catch(() => {})
      throw error
    }
    if (source) this.previews.release(source.selectionId)
    this.#tell(previewId, 'imported')
    // Each connection is switched with its own revision, not with that of the installation. The
    // answer below reads the connections once more, as this changes them.
    if (enable) for (const { id, revision } of store.connectors.of(previewId)) await connectors.setEnabled({ id, expectedRevision: revision }, true)
    const skillCount = source?.bundle.skills.length ?? 0
    return {
      installation: this.shown(this.get(previewId)), connectors: store.connectors.of(previewId).map((connector) => connectors.shown(connector)),
      ...(skillCount > 0 && { unassignedSkillCount: skillCount }),
    }
  }

  get(id: string): Installation {
    const installation = this.#brain.store.installations.get(id)
    if (!installation) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_installation')
    return installation
  }

  shown({ id, revision, status, package: { manifest } }: Installation): PluginInstallation {
    return { id, revision, status, version: manifest.version }
  }

  summary({ id, revision, sourceKind, access, package: { manifest, originTool, skillCount } }: Installation): PluginSummary {
    const { store } = this.#brain
    const connectors = store.connectors.of(id)
    return {
      installationId: id, pluginId: manifest.id, revision, sourceKind, access, name: manifest.name, description: manifest.description,
      enabled: connectors.some(({ settings }) => settings.enabled), application: false, applicationPlatforms: [], ...(originTool && { originTool }),
      toolCount: store.connectorTools.count(id), connectorCount: connectors.length, skillCount, skillUpdateCount: 0,
    }
  }

  /** Switches all of its connections on or off. */
  async setEnabled({ installationId, expectedRevision, enabled }: Params<typeof PluginMethods, 'plugins.setEnabled'>): Promise<PluginInstallation> {
    this.#checked(installationId, expectedRevision)
    const connectors = connectorsOf(this.#brain)
    // One after the other, each with the revision just read; the event for the whole package
    // follows when all are through.
    for (const { id, revision } of this.#brain.store.connectors.of(installationId)) await connectors.setEnabled({ id, expectedRevision: revision }, enabled)
    this.#brain.store.installations.change(installationId, {})
    this.#tell(installationId, enabled ? 'enabled' : 'disabled')
    return this.shown(this.get(installationId))
  }

  /** The plain ones alone: a secret is in no answer. */
  settings(installationId: string): Settings {
    const { revision, package: { template, config } } = this.get(installationId)
    // A package from pasted text or a built-in app has no template, so it has no fields and isn't
    // editable.
    const fields = (template?.fields ?? []).filter(({ sensitive }) => !sensitive)
    const values = Object.fromEntries(fields.flatMap(({ key }) => (config[key] === undefined ? [] : [[key, config[key]]])))
    return { installationId, revision, editable: fields.length > 0, fields, values }
  }

  /**
   * Takes the full set of plain settings, not just the changed ones: a setting that is left out
   * loses its value and falls back to its default. Names that are no plain field of the package
   * are ignored.
   */
  updateSettings({ installationId, expectedRevision, config }: SettingsChange): ResultInput<typeof PluginSettingsMethods, 'plugins.updateSettings'> {
    const installation = this.#checked(installationId, expectedRevision)
    const { fields, values } = this.settings(installationId)
    const wanted = Object.fromEntries(fields.flatMap(({ key }) => (config[key] === undefined ? [] : [[key, config[key]]])))
    // With `folder` kept and `size` going from unset to 3, this is ['size'].
    const changed = fields.map(({ key }) => key).filter((key) => wanted[key] !== values[key])
    const { template } = installation.package
    // Nothing is written or restarted when all values are the same.
    if (!template || changed.length === 0) return { installation: this.shown(installation), changed: [], operationIds: [] }
    const connectors = connectorsOf(this.#brain)
    // Noted before the package is replaced; the restart comes after it, so that the servers start
    // from the new manifest. Connections that aren't running are left alone.
    const running = this.#brain.store.connectors.of(installationId).filter(({ id }) => connectors.isRunning(id))
    this.replace(installation, { ...installation.package, config: wanted, manifest: this.#manifestOf(installationId, template, wanted) })
    return { installation: this.shown(this.get(installationId)), changed, operationIds: running.map(({ id }) => connectors.restartNow(id)) }
  }

  /** What an installed package would be with a newer source. */
  readAgain({ id, package: held }: Installation, text: string): InstalledPackage {
    // Text that isn't a valid bundle throws here. Nothing is stored by this method: its result is
    // for comparing, or for `replace`. The person's settings are kept and filled into the new
    // template.
    const bundle = ClaudePluginBundleSchema.parse(JSON.parse(text))
    const template = templateOf(bundle)
    return { ...held, template, manifest: this.#manifestOf(id, template, held.config), skillCount: bundle.skills.length }
  }

  /** Puts a changed package in the place of an installed one; its connections follow it. */
  replace({ id }: Installation, next: InstalledPackage): void {
    const { store } = this.#brain
    // Connections are matched by server id. Going from servers 'notes' and 'old' to 'notes' and
    // 'web' keeps the connection of 'notes' with its settings, detaches 'old', and creates 'web'
    // switched off until the person decides. All of it happens in one transaction, and the event
    // goes out after that.
    store.database.transaction(() => {
      const known = store.connectors.of(id)
      const ids = new Set(next.manifest.servers.map((server) => server.id))
      store.installations.change(id, { package: next })
      for (const connector of known) if (!ids.has(connector.serverId)) store.connectors.detach(connector.id)
      store.connectors.touch(id)
      const added = next.manifest.servers.filter((server) => !known.some(({ serverId }) => serverId === server.id))
      for (const server of added) this.#connect(id, next.manifest, server, { enable: false, networkDomains: {} })
    })
    this.#tell(id, 'imported')
  }

  /** Ends its servers, then forgets it with its keys and files. */
  uninstall({ installationId, expectedRevision }: Params<typeof PluginMethods, 'plugins.uninstall'>): string {
    this.#checked(installationId, expectedRevision)
    const { store } = this.#brain
    const connectors = connectorsOf(this.#brain)
    // Marked before the operation begins, so that the state is visible while the servers are still
    // being stopped.
    store.installations.change(installationId, { status: 'removing' })
    connectors.record('plugin.changed', { installationId })
    // Returns what `begin` gives at once; the steps inside go on after that.
    return connectors.operations.begin({ installationId, connectorId: null, kind: 'uninstall' }, async (progress) => {
      progress('stopping')
      const removed = store.connectors.of(installationId)
      // The servers have to end before their files go. If removing the files fails, the
      // transaction isn't reached, and the records and keys are still there.
      await Promise.all(removed.map(({ id }) => connectors.stop(id)))
      progress('removing')
      await connectors.removeFiles(installationId)
      store.database.transaction(() => {
        for (const { id } of removed) {
          connectors.signIns.forget(id)
          store.connectors.detach(id)
        }
        connectors.keys.removeOf(installationId)
        store.installations.remove(installationId)
      })
      // Sent directly and not by `#tell`, which looks the installation up and would throw now that
      // it is gone.
      this.#brain.emit('plugins.changed', { installationId, revision: expectedRevision + 2, reason: 'removed' })
    })
  }

  #manifestOf(id: string, template: NonNullable<InstalledPackage['template']>, config: ImportConfig): ConnectorManifest {
    // The settings are filled in first and the keys taken out after, so both an update of settings
    // and a newer source pass through the same steps.
    const { manifest, held } = takeKeys(packageServers(this.#brain, template, id, config).manifest, id, { hasSaved: (name) => this.#brain.store.userSecrets.get(name)?.hasValue === true })
    // What a package itself brings is known to everybody who has it.
    return withPlain(manifest, held)
  }

  /** What came from another tool is given to nobody by itself. */
  install(id: string, held: InstalledPackage, order: NewConnections): void {
    const { store } = this.#brain
    // The installation and its connections appear together or not at all.
    store.database.transaction(() => {
      const mode = held.originTool ? 'selected' : newConnectionDefaults.accessMode
      // `appId` counts before the template: a built-in app is 'builtin', a package with a template
      // 'directory', and the rest 'json'.
      store.installations.create({ id, sourceKind: order.appId ? 'builtin' : held.template ? 'directory' : 'json', package: held, access: { mode, bots: [], groups: [] } })
      for (const server of held.manifest.servers) this.#connect(id, held.manifest, server, order)
    })
    const { name, version, servers } = held.manifest
    // Each domain is named once, even if several servers use it, and at most 100 are recorded.
    const domains = [...new Set(servers.flatMap(({ networkDomains }) => networkDomains))].slice(0, 100)
    connectorsOf(this.#brain).record('plugin.changed', {
      installationId: id, pluginInstall: { name: cutText(name.en, 200), version: cutText(version, 100), components: servers.length + held.skillCount, domains },
    })
  }

  #connect(installationId: string, { name, servers }: ConnectorManifest, server: ManifestServer, { enable, networkDomains, appId }: NewConnections): void {
    const { confirmationMode } = newConnectionDefaults
    // A single server takes the name of the package; several take their own ids, to be told apart.
    // `blockedSites` starts empty, and a server without an entry in `networkDomains` gets an empty
    // list.
    this.#brain.store.connectors.create({
      id: randomUUID(), name: (servers.length === 1 ? name.en : server.id).slice(0, MAX_CONNECTOR_NAME), kind: appId ? 'builtin' : server.transport === 'stdio' ? 'mcp_stdio' : 'mcp_remote',
      serverId: server.id, appId: appId ?? null, installationId, settings: {
        // With a key it speaks for the person, so that what it writes is always shown to them first.
        identity: server.auth.secretNames.length > 0 || server.auth.kind === 'oauth' ? 'user' : 'bot',
        enabled: enable, confirmationMode, networkDomains: networkDomains[server.id] ?? [], blockedSites: [],
      },
    })
  }

  #checked(id: string, expectedRevision: number): Installation {
    const installation = this.get(id)
    // The caller must have seen the latest state; after another change in between, it has to read
    // again.
    if (installation.revision !== expectedRevision) throw new RpcError(RpcErrorCodes.connectorStale, 'connector_stale')
    return installation
  }

  #tell(installationId: string, reason: 'imported' | 'enabled' | 'disabled'): void {
    // Reads the revision at the time of the call, so it belongs after the change and needs the
    // installation to exist.
    this.#brain.emit('plugins.changed', { installationId, revision: this.get(installationId).revision, reason })
  }
}

/** The keys that the person typed, by what they are kept under; all that are needed have to be there. */
function typedKeys({ requiredKeys, source, shown }: Preview, config: ImportConfig): [name: string, value: string][] {
  const fields = source?.bundle.config ?? []
  // A sensitive field that the other settings hide isn't asked for, just as `packageServers` fills
  // it with an empty text.
  const secrets = fields.filter((field) => field.sensitive && pluginConfigFieldVisible(field, fields, config))
  // A key that the servers ask for goes by its own name. A secret setting is typed under its short
  // key and stored under `settingKey`, the name that the manifest refers to; that works because
  // the preview's id is also the installation's.
  const typed = [...requiredKeys.map(({ name }) => [name, config[name]] as const), ...secrets.map(({ key }) => [settingKey(shown.previewId, key), config[key]] as const)]
  // A default satisfies a required plain field, so `size` with its default of 2 is never missing,
  // while `folder` without one is.
  const isMissing = fields.some((field) => !field.sensitive && field.required && pluginConfigFieldVisible(field, fields, config) && missingPluginConfigValue(config[field.key] ?? field.default))
  // A value that the schema refuses becomes an empty text and is then treated like one that wasn't
  // typed.
  const keys = typed.map(([name, value]): [string, string] => [name, SafeSecretSchema.safeParse(value).data ?? ''])
  if (isMissing || keys.some(([, value]) => value === '')) throw importRefusal('connector_paste_keyRequired')
  return keys
}

function packageOf({ source, shown, originTool }: Preview, config: ImportConfig): InstalledPackage {
  const origin = originTool && { originTool }
  // Pasted text has no bundle behind it, so there is no template to build from again and no
  // settings to keep.
  if (!source) return { manifest: shown.manifest, config: {}, skillCount: 0, ...origin }
  const { bundle, sourcePath } = source
  // Sensitive values are left out of the stored settings; they live among the keys alone. A
  // setting that wasn't given is not stored either, so the default of its field goes on counting.
  const plain = bundle.config.flatMap(({ key, sensitive }) => (sensitive || config[key] === undefined ? [] : [[key, config[key]] as const]))
  return { manifest: shown.manifest, template: templateOf(bundle), config: Object.fromEntries(plain), skillCount: bundle.skills.length, ...(sourcePath !== undefined && { sourcePath }), ...origin }
}
