/*
 * Presents an import preview in sections: warnings, preparation, what runs, keys and settings to
 * fill in, abilities, skills and technical details. The preview is only read here, and the
 * person's choices are read from the task and written back to it, so these components hold no
 * state of their own. ImportReview works out the name and whether a server is local, then passes
 * preview and task down; sections without content are left out. Abilities needs no preview and
 * also serves the app dialog.
 */
import type { ReactNode } from 'react'

import { newConnectionDefaults } from '#contract/connectors/access.ts'
import { ConnectorAllowedSiteSchema, connectorEndpointSite } from '#contract/permissions/site.ts'
import type { ManifestServer } from '#contract/plugins/manifest.ts'
import type { ImportPreview } from '#contract/plugins/methods.ts'

import { hostPlatform } from '../../base/hostPlatform.ts'
import { Chip } from '../../kit/Chip.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { SettingsFold } from '../../kit/settings/SettingsFold.tsx'
import { SettingsLine } from '../../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../../kit/settings/SettingsSection.tsx'
import { useTexts } from '../../kit/texts.ts'
import { ConnectorAccessEditor } from '../access/ConnectorAccessEditor.tsx'
import { Hero } from '../details/Hero.tsx'
import { guideLinkKey, localText } from '../basics/localText.ts'
import { PluginSettingField } from '../basics/PluginSettingField.tsx'
import { SecretInput } from '../basics/SecretInput.tsx'
import styles from './adding.module.css'
import { commandText, keyTitle } from './previewTexts.ts'
import type { PluginImport } from './usePluginImport.ts'

export interface ImportReviewProps {
  preview: ImportPreview
  task: PluginImport
}

/** What would be installed, what it would start and whom it would reach; and what it needs from the person. */
export function ImportReview({ preview, task }: ImportReviewProps) {
  const { t, language } = useTexts()
  // Missing keys count as an empty list, which leaves out the section that asks for them.
  const { manifest, plugin, requiredKeys = [], declaredVersion } = preview
  const { servers } = manifest
  // Freezes the choices during an install, after an uncertain result and after a partial install,
  // so a retry runs with the answers that the first attempt had.
  const disabled = task.installing || task.uncertain || task.isPartial
  const card = plugin?.application
  const name = card?.name[language] ?? localText(manifest.name[language], language)
  // One stdio server is enough: a package with one stdio and one http server gets the local chip.
  // The warnings below tell such a mix apart.
  const isLocal = servers.some(({ transport }) => transport === 'stdio')
  // An import without a plugin is labelled as MCP. A plugin shows its version only if it declared
  // one.
  const kind = !plugin ? t('connections.drawer.chip.mcp') : declaredVersion ? t('connections.drawer.chip.plugin', { version: declaredVersion }) : t('connections.drawer.chip.pluginNoVersion')
  // Only the first mode supplies the help text and the guide link, even if the card has several.
  // Without a card the section is left out.
  const [mode] = card?.modes ?? []
  // Only their number is shown here; the technical fold gives each one's name and reason.
  const skipped = plugin?.components.filter(({ status }) => status === 'unsupported') ?? []
  // Required keys and plugin settings are both written with task.setValue into the one
  // task.config, so a required key and a setting with the same name would share a value. The
  // saved-keys box is also locked while the settings are being checked, unlike the text fields.
  return (
    <div className={styles['review']}>
      <Hero
        note={card?.description[language] ?? localText(manifest.description[language], language)}
        chips={
          <>
            <Chip>{kind}</Chip>
            {servers.length > 0 && <Chip>{t(isLocal ? 'connections.drawer.chip.local' : 'connections.drawer.chip.remote')}</Chip>}
          </>
        }
      />
      <Warnings preview={preview} isLocal={isLocal} />
      {mode && (
        <SettingsSection title={t('connections.drawer.prep')}>
          <SettingsLine
            action={
              <a href={mode.documentationUrl} target="_blank" rel="noopener noreferrer" className={styles['link']}>
                {t(guideLinkKey(name), { name })}
                <Icon name="link" size={12} />
              </a>
            }
          >
            {mode.help[language]}
          </SettingsLine>
        </SettingsSection>
      )}
      {servers.length > 0 && (
        <SettingsSection title={t('connections.drawer.run')}>
          {servers.map((server) => <ServerRow key={server.id} server={server} preview={preview} plainFields={task.plainFields} hasOthers={servers.length > 1} />)}
          {(preview.savedKeys?.length ?? 0) > 0 && (
            <label className={styles['check']}>
              <input type="checkbox" checked={task.useSavedKeys} disabled={disabled || task.isChecking} onChange={({ target }) => task.approveSavedKeys(target.checked)} />
              {t('connectors.paste.useSavedKeys')}
            </label>
          )}
        </SettingsSection>
      )}
      {requiredKeys.length > 0 && (
        <SettingsSection title={t('connectors.paste.fillKeys')}>
          <div className={styles['fields']}>
            {requiredKeys.map((key) => (
              <SecretInput
                key={key.name}
                label={t('connectors.paste.fillKey', { label: key.label, service: servers.length > 1 ? key.serverId : name })}
                maxLength={4096}
                disabled={disabled}
                value={String(task.config[key.name] ?? '')}
                onValueChange={(value) => task.setValue(key.name, value)}
              />
            ))}
          </div>
        </SettingsSection>
      )}
      {plugin && plugin.config.length > 0 && (
        <SettingsSection title={t('connections.drawer.fill')}>
          <div className={styles['fields']}>
            {plugin.config.map((field) => (
              <PluginSettingField key={field.key} field={field} fields={plugin.config} config={task.config} idPrefix="import" disabled={disabled} setValue={task.setValue} />
            ))}
          </div>
          {task.isChecking && <SettingsLine role="status">{t('connections.drawer.checking')}</SettingsLine>}
          {task.settingsError && <SettingsLine role="alert" tone="danger">{t(task.settingsError)}</SettingsLine>}
        </SettingsSection>
      )}
      {servers.length > 0 && <Abilities isBroughtOver={preview.fromBringOver === true} />}
      {plugin && plugin.skillCount > 0 && <Skills task={task} preview={preview} disabled={disabled} />}
      {skipped.length > 0 && <SettingsLine role="status">{t('connectors.skippedOtherNotice', { count: skipped.length })}</SettingsLine>}
      <Technical preview={preview} task={task} disabled={disabled} />
    </div>
  )
}

/**
 * Gathers the warnings that apply and renders nothing when there are none. isLocal comes from the
 * parent, so the chip and the warnings cannot disagree about it.
 */
function Warnings({ preview, isLocal }: { preview: ImportPreview; isLocal: boolean }) {
  const { t, language } = useTexts()
  const { plugin, commandWarnings = [], ignoredMcpMetadata, manifest } = preview
  const isWindows = hostPlatform() === 'win32'
  // Not the opposite of isLocal: in a mixed package both are true, and without servers both are
  // false.
  const isRemote = manifest.servers.some(({ transport }) => transport === 'http')
  // An import without a plugin counts as untrusted in every case; a plugin does so only with the
  // "unverified" warning.
  const isUntrusted = !plugin || commandWarnings.includes('unverified')
  // Builds up to three sentences. The second follows the platform and the servers: one stdio and
  // one http server give the mixed text on macOS but the trusted text on Windows, and both then
  // add the remote sentence. With a stdio server alone, macOS gives the sandboxed text and no
  // third sentence.
  const trust = [
    t('connections.drawer.importTrust'),
    t(!isLocal || isWindows ? 'connections.drawer.importTrust.trusted' : isRemote ? 'connections.drawer.importTrust.mixed' : 'connections.drawer.importTrust.sandboxed'),
    isRemote && t('connections.drawer.importTrust.remote'),
  ]
  // The order here is the order on screen, with the danger first. The sentences on trust are
  // joined without a space in Chinese. Conditions that fail leave false or undefined behind, which
  // the last filter drops so that the length counts real lines only.
  const lines: ReactNode[] = [
    commandWarnings.includes('dangerous') && <SettingsLine key="dangerous" role="alert" tone="danger">{t('connectors.commandDangerous')}</SettingsLine>,
    isUntrusted && <SettingsLine key="trust" tone="warn">{trust.filter(Boolean).join(language === 'zh' ? '' : ' ')}</SettingsLine>,
    isLocal && isWindows && <SettingsLine key="windows" role="alert" tone="warn">{t('connectors.windowsWarning')}</SettingsLine>,
    ignoredMcpMetadata && <SettingsLine key="ignored">{t('connectors.paste.ignoredMetadata')}</SettingsLine>,
  ].filter(Boolean)
  // With no lines the result is false, which React renders as nothing.
  return lines.length > 0 && <div className={styles['warnings']}>{lines}</div>
}

interface ServerRowProps {
  server: ManifestServer
  preview: ImportPreview
  /**
   * The field names the person has ticked, taken from the task. The list of the same name in the
   * preview holds the fields that can be ticked, with their labels.
   */
  plainFields: readonly string[]
  /**
   * Decides whether the row needs the server's id to tell it from the others.
   */
  hasOthers: boolean
}

/** What one server starts or where it is, and which values it gets. */
function ServerRow({ server, preview, plainFields, hasOthers }: ServerRowProps) {
  const { t, language } = useTexts()
  const isLocal = server.transport === 'stdio'
  const list = (names: readonly string[]): string => names.join(t('connectors.secrets.listSeparator'))
  // Saved keys are grouped by server, so a key found for another server is not mentioned here.
  const saved = preview.savedKeys?.find(({ serverId }) => serverId === server.id)?.names ?? []
  // Takes the names of the variables or headers and leaves their values out of the row.
  const fields = Object.keys(isLocal ? server.env : server.headers).map((field) => {
    // Compares the server as well as the label, because two servers can use the same field. If
    // servers "a" and "b" both have TOKEN and only that of "a" is ticked, only the row of "a"
    // marks it as plain.
    const isPlain = preview.plainFields?.some(({ name, label, serverId }) => serverId === server.id && label === field && plainFields.includes(name))
    return isPlain ? t('connectors.paste.plainField', { label: field }) : field
  })
  // Keys still to be entered have input fields of their own and must not be counted as secrets
  // too. Without a list the set is empty.
  const pending = new Set(preview.requiredKeys?.map(({ name }) => name))
  const secrets = server.auth.secretNames.filter((name) => !pending.has(name)).map((name) => localText(keyTitle(name, preview.plugin?.config ?? []), language))
  // Shows one note at most, and the first match wins: saved keys, then the field names of an
  // import without a plugin, then the remaining secrets. For a plugin without saved keys, with two
  // secret names of which one is pending, the note counts 1 and names the other.
  const note =
    saved.length > 0 ? t('connectors.paste.savedKeys', { names: list(saved) })
    : !preview.plugin && fields.length > 0 ? t('connectors.paste.protectedFields', { names: list(fields) })
    : secrets.length > 0 && t('connections.drawer.secretsCount', { count: secrets.length, names: list(secrets) })
  // The text for local servers depends on the platform: on Windows it says that they run without a
  // sandbox.
  const where = isLocal ? t(hostPlatform() === 'win32' ? 'connections.drawer.run.unsandboxed' : 'connections.drawer.run.sandboxed') : t('connections.drawer.run.remote')
  // The timeout is compared with undefined and not tested for truth, so a value of 0 would still
  // be shown.
  const more = [
    isLocal && server.cwd && t('connectors.startup.cwd', { cwd: server.cwd }),
    server.startupTimeoutSec !== undefined && t('connectors.startup.timeout', { seconds: String(server.startupTimeoutSec) }),
  ]
  // A single server is labelled by where it runs. With several, the id becomes the label and the
  // place moves to the front of the note. For a remote server only the site is shown, and its URL
  // must be absolute, because new URL throws on anything else.
  return (
    <SettingsRow
      stacked
      icon={isLocal ? 'terminal' : 'globe'}
      tone={isLocal ? 'teal' : 'blue'}
      label={hasOthers ? server.id : where}
      note={[hasOthers && where, ...more, note].filter(Boolean).join(' · ')}
    >
      <code className={styles['command']}>{isLocal ? commandText(server) : connectorEndpointSite(new URL(server.url))}</code>
    </SettingsRow>
  )
}

/** The same of every connection: it reads by itself and asks before it writes. */
export function Abilities({ isBroughtOver = false }: { isBroughtOver?: boolean }) {
  const { t } = useTexts()
  // The default access is read from the contract, so this line follows when that default changes.
  // Its text key is built from the mode, and each possible mode therefore needs a text under
  // connectors.access. Connections brought over get a sentence of their own without a mode.
  return (
    <SettingsSection title={t('connections.drawer.can')}>
      <SettingsRow icon="eye" tone="blue" label={t('connections.drawer.read')} note={t('connections.drawer.readFree')}><Chip>{t('connections.drawer.chipDirect')}</Chip></SettingsRow>
      <SettingsRow icon="edit" tone="orange" label={t('connections.drawer.write')} note={t('connections.drawer.writeAsk')}><Chip tone="orange">{t('connections.drawer.chipAsk')}</Chip></SettingsRow>
      <SettingsLine>
        {isBroughtOver ? t('connections.drawer.accessDefaultBringOver') : t('connections.drawer.accessDefault', { access: t(`connectors.access.${newConnectionDefaults.accessMode}`) })}
      </SettingsLine>
    </SettingsSection>
  )
}

/**
 * Rendered only for a plugin with at least one skill; the fallbacks for a missing plugin are there
 * for the types. Skills need bots or groups to go to, so the editor for these targets follows
 * directly.
 */
function Skills({ task, preview: { plugin }, disabled }: ImportReviewProps & { disabled: boolean }) {
  const { t, language } = useTexts()
  // Names only the skills that will be imported. The number in the label comes from skillCount and
  // is not counted from this list.
  const names = plugin?.components.filter(({ kind, status }) => kind === 'skill' && status === 'import').map(({ name }) => localText(name, language)) ?? []
  const { targets } = task
  // The message appears while neither a bot nor a group is chosen, and targetRequired selects its
  // wording. The sum is evaluated before the comparison.
  return (
    <>
      <SettingsSection title={t('connections.drawer.skillsTitle')}>
        <SettingsRow icon="bulb" tone="violet" label={t('connections.drawer.skills', { count: plugin?.skillCount ?? 0 })} note={names.join(t('connectors.secrets.listSeparator'))} />
      </SettingsSection>
      <ConnectorAccessEditor access={targets} disabled={disabled} save={task.setTargets} />
      {targets.bots.length + targets.groups.length === 0 && (
        <SettingsLine role="status">{t(task.targetRequired ? 'connectors.skillOnlyTargetRequired' : 'connectors.skillTargetRequired')}</SettingsLine>
      )}
    </>
  )
}

/** For whoever wants to know exactly. */
function Technical({ preview, task, disabled }: ImportReviewProps & { disabled: boolean }) {
  const { t } = useTexts()
  const { manifest: { servers }, plainFields = [], plugin, digest } = preview
  // Collects the sites of the stdio servers, drops entries that the schema rejects and removes
  // duplicates, since each site is also the key of its chip. Lists of a.com, b.com and b.com,
  // c.com give three chips. An http server adds nothing, as its own row already shows its site.
  const sites = [...new Set(servers.flatMap((server) => (server.transport === 'stdio' ? server.networkDomains.filter((site) => ConnectorAllowedSiteSchema.safeParse(site).success) : [])))]
  // Keeps the row for local servers even when no site is left; the note is then shown without
  // chips.
  const hasLocal = servers.some(({ transport }) => transport === 'stdio')
  // Each entry is listed as its name and, if there is one, its reason; entries are separated by
  // semicolons.
  const skipped = plugin?.components.filter(({ status }) => status === 'unsupported') ?? []
  // Ticking a plain field adds its name to the list in the task and unticking filters it out, in
  // both cases as a new array. The digest is cut to its first 8 characters for display:
  // "3fa9c1d27b04" is shown as "3fa9c1d2".
  return (
    <SettingsFold icon="server" tone="neutral" title={t('connections.drawer.tech')} summary={t('connections.drawer.techSummary')}>
      {hasLocal && (
        <SettingsRow
          icon="globe"
          tone="blue"
          label={t('connections.drawer.sites')}
          note={t(hostPlatform() === 'win32' ? 'connectors.network.unisolated' : 'connections.drawer.sitesNote')}
          stacked
        >
          {sites.length > 0 && <div className={styles['buttons']}>{sites.map((site) => <Chip key={site}>{site}</Chip>)}</div>}
        </SettingsRow>
      )}
      {plainFields.length > 0 && (
        <SettingsRow icon="key" tone="pink" label={t('connectors.paste.plainFields')} note={t('connectors.paste.plainFieldsNote')} stacked>
          {plainFields.map(({ name, label, serverId }) => (
            <label key={name} className={styles['check']}>
              <input
                type="checkbox"
                checked={task.plainFields.includes(name)}
                disabled={disabled}
                onChange={({ target }) => task.setPlainFields(target.checked ? [...task.plainFields, name] : task.plainFields.filter((other) => other !== name))}
              />
              {servers.length > 1 ? `${serverId} · ${label}` : label}
            </label>
          ))}
        </SettingsRow>
      )}
      {skipped.length > 0 && (
        <SettingsRow
          icon="info"
          tone="neutral"
          label={t('connections.drawer.skipped')}
          note={skipped.map(({ name, reason }) => [name, reason && t(`connectors.unsupported.${reason}`)].filter(Boolean).join(' · ')).join('; ')}
        />
      )}
      <SettingsRow
        icon="shield"
        tone="green"
        label={t('connections.drawer.source')}
        note={`${t(plugin ? 'connections.drawer.chip.pluginNoVersion' : 'connections.drawer.chip.mcp')} · ${t('connections.drawer.source.digest', { digest: digest.slice(0, 8) })}`}
      />
    </SettingsFold>
  )
}
