import { useEffect, useEffectEvent, useRef, useState } from 'react'

import type { ConnectorAccess } from '#contract/connectors/access.ts'
import { type ImportConfig, missingPluginConfigValue, pluginConfigFieldVisible } from '#contract/plugins/configField.ts'
import { CONNECTOR_IMPORT_MAX_BYTES } from '#contract/plugins/manifest.ts'
import type { ImportPreview, ImportSource } from '#contract/plugins/methods.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { type BrainPeer, useRpc } from '../../base/rpc.ts'
import { useWorkspace } from '../../base/workspace.ts'
import { isUncertain } from '../../common/isUncertain.ts'
import { useAction } from '../../common/useAction.ts'
import { connectorError, connectorSymlinkItem } from '../basics/connectorError.ts'

const CHECK_DELAY_MS = 600
const CANCEL_MS = 5000

interface Held {
  /** Whose preview it is: the next brain knows nothing of it. */
  peer: BrainPeer
  preview: ImportPreview
  /** The settings that it was made with. */
  config?: ImportConfig
  isInstalled?: boolean
}

export interface PluginImportOptions {
  changed: () => void
  connected: (installationId: string, connectorIds: readonly string[]) => void
  close: () => void
}

export type PluginImport = ReturnType<typeof usePluginImport>

/** Has something looked at before it is installed, and installs just that. What was looked at in vain is forgotten in the end. */
export function usePluginImport({ changed, connected, close }: PluginImportOptions) {
  const { peer } = useRpc()
  const mainBot = useWorkspace(({ bots }) => (bots.find(({ isMain, archivedAt }) => isMain && !archivedAt) ?? bots.find(({ archivedAt }) => !archivedAt))?.id)
  const { busy, error, setError, run } = useAction()
  const [held, setHeld] = useState<Held>()
  const [config, setConfig] = useState<ImportConfig>({})
  const [plainFields, setPlainFields] = useState<readonly string[]>([])
  const [targets, setTargets] = useState<ConnectorAccess>({ mode: 'selected', bots: [], groups: [] })
  const [approvedKeys, setApprovedKeys] = useState<string>()
  const [installing, setInstalling] = useState(false)
  const [checkError, setCheckError] = useState<{ config: ImportConfig; key: TextKey }>()
  const [partialId, setPartialId] = useState<string>()
  const [uncertain, setUncertain] = useState(false)
  const [symlink, setSymlink] = useState<string>()
  /** A key stood in the command line: what was read then can be read again with the key moved. */
  const [repair, setRepair] = useState<Exclude<ImportSource, { kind: 'configured' }> | 'file'>()
  const [expiredId, setExpiredId] = useState<string>()

  const preview = held?.peer === peer ? held?.preview : undefined
  const latest = useRef(held)
  useEffect(() => {
    latest.current = held
  })
  useEffect(
    () => () => {
      if (latest.current) retire(latest.current)
    },
    [],
  )
  useEffect(() => {
    if (!preview) return undefined
    const timer = setTimeout(() => setExpiredId(preview.previewId), Date.parse(preview.expiresAt) - Date.now())
    return () => clearTimeout(timer)
  }, [preview])

  const describe = (failure: unknown): TextKey => {
    setSymlink(connectorSymlinkItem(failure))
    return connectorError(failure)
  }
  const hold = (next: Held): void => {
    latest.current = next
    setHeld(next)
  }
  /** A preview that comes too late is nobody's. */
  const look = async (from: BrainPeer, signal: AbortSignal, source: ImportSource): Promise<ImportPreview | undefined> => {
    const made = await from.call('plugins.previewImport', { source })
    if (!signal.aborted) return made
    retire({ peer: from, preview: made })
    return undefined
  }

  const read = async (source: Exclude<ImportSource, { kind: 'configured' }>): Promise<void> => {
    if (!peer) return
    if (source.kind === 'json' && new TextEncoder().encode(source.text).length > CONNECTOR_IMPORT_MAX_BYTES) return setError('connectors.tooLarge')
    const made = await run((signal) => look(peer, signal, source), (failure) => {
      const key = describe(failure)
      setRepair(key === 'connectors.paste.error.moveCommandKey' ? (source.kind === 'json' ? source : 'file') : source.moveCommandKeyTo ? repair : undefined)
      return key
    })
    if (!made) return
    const fields = made.plugin?.config ?? []
    const defaults = Object.fromEntries(fields.flatMap(({ key, default: value }) => (value === undefined ? [] : [[key, value]])))
    setConfig(defaults)
    setPlainFields([])
    setRepair(undefined)
    hold({ peer, preview: made, ...(fields.length === 0 && { config: defaults }) })
    // Skills alone are of use only to somebody.
    const isSkillsOnly = (made.plugin?.skillCount ?? 0) > 0 && made.manifest.servers.length === 0
    if (isSkillsOnly && mainBot && targets.bots.length + targets.groups.length === 0) setTargets({ ...targets, bots: [mainBot] })
  }

  const pick = async (kind: 'file' | 'directory', moveCommandKeyTo?: string): Promise<void> => {
    if (!peer) return
    const picked = await run((signal) => peer.call('plugins.pickImport', { kind }, { signal }), describe)
    if (picked?.selectionId) await read({ kind: 'selection', selectionId: picked.selectionId, ...(moveCommandKeyTo && { moveCommandKeyTo }) })
  }

  const fields = preview?.plugin?.config ?? []
  const isMissing =
    (preview?.requiredKeys ?? []).some(({ name }) => missingPluginConfigValue(config[name])) ||
    fields.some((field) => field.required && pluginConfigFieldVisible(field, fields, config) && missingPluginConfigValue(config[field.key]))
  const isReviewed = fields.length === 0 || (held?.config !== undefined && fields.every(({ key }) => held.config?.[key] === config[key]))
  const settingsError = checkError?.config === config ? checkError.key : undefined
  const isCheckDue = preview !== undefined && !isReviewed && !isMissing && !settingsError && !uncertain && partialId === undefined

  // What a package starts may depend on its settings, so it is looked at again once they rest.
  const check = useEffectEvent(async () => {
    if (!peer || !preview) return
    const made = await run((signal) => look(peer, signal, { kind: 'configured', previewId: preview.previewId, config }), (failure) => {
      setCheckError({ config, key: connectorError(failure) })
      return undefined
    })
    if (made) hold({ peer, preview: made, config })
  })
  useEffect(() => {
    if (!isCheckDue || busy) return undefined
    const timer = setTimeout(() => void check(), CHECK_DELAY_MS)
    return () => clearTimeout(timer)
  }, [isCheckDue, busy, config])

  const servers = preview?.manifest.servers ?? []
  const skillCount = preview?.plugin?.skillCount ?? 0
  const hasTarget = targets.bots.length + targets.groups.length > 0
  const targetRequired = skillCount > 0 && servers.length === 0 && !hasTarget
  const isExpired = preview !== undefined && expiredId === preview.previewId && partialId === undefined
  const isEmpty = preview !== undefined && servers.length === 0 && skillCount === 0
  const useSavedKeys = preview !== undefined && approvedKeys === preview.previewId
  const needsKeyConsent = (preview?.savedKeys?.length ?? 0) > 0 && !useSavedKeys
  const canImport = preview !== undefined && !isExpired && !isMissing && !targetRequired && !isEmpty && !needsKeyConsent && isReviewed && !busy && !uncertain

  const assignRest = async (from: BrainPeer, installationId: string) => {
    const { revision } = await from.call('plugins.skillAssignments', { installationId })
    const left = await from.call('plugins.assignSkills', { installationId, expectedRevision: revision, targets: { bots: targets.bots, groups: targets.groups } })
    return { installationId, connectorIds: [], isPartial: left.unassignedCount + left.pendingTargetCount > 0 }
  }
  const importAll = async (from: BrainPeer, { previewId, digest }: ImportPreview, enable: boolean) => {
    const answer = await from.call('plugins.import', {
      previewId, expectedDigest: digest, enable, config, plainFields: [...plainFields], networkDomains: {}, skillTargets: { bots: targets.bots, groups: targets.groups },
      ...(useSavedKeys && { useSavedKeys }),
    })
    return {
      installationId: answer.installation.id,
      connectorIds: answer.connectors.map(({ id }) => id),
      isPartial: (answer.unassignedSkillCount ?? 0) + (answer.pendingSkillTargetCount ?? 0) > 0,
    }
  }
  const install = async (enable: boolean): Promise<void> => {
    if (!peer || !preview || !held || (partialId === undefined ? !canImport : !hasTarget || busy || uncertain)) return
    setInstalling(true)
    const answer = await run(() => (partialId === undefined ? importAll(peer, preview, enable) : assignRest(peer, partialId)), (failure) => {
      setUncertain(isUncertain(failure))
      return describe(failure)
    })
    setInstalling(false)
    changed()
    if (!answer) return
    hold({ ...held, isInstalled: true })
    if (answer.isPartial && hasTarget) {
      setPartialId(answer.installationId)
      setError('connectors.skillsPartial')
    } else if (enable && answer.connectorIds.length > 0) connected(answer.installationId, answer.connectorIds)
    else close()
  }

  return {
    preview, busy, installing, config, plainFields, setPlainFields, targets, setTargets, targetRequired, useSavedKeys, isExpired, isEmpty, canImport, uncertain, repair, settingsError,
    error, symlink, isPartial: partialId !== undefined, canRetry: hasTarget && !busy && !uncertain, isChecking: isCheckDue,
    setValue: (key: string, value: ImportConfig[string]) => setConfig({ ...config, [key]: value }),
    approveSavedKeys: (approved: boolean) => setApprovedKeys(approved ? preview?.previewId : undefined),
    read, pick, install,
    forgetRepair: () => setRepair(undefined),
    /** Goes back to choosing. */
    restart: () => {
      if (held) retire(held)
      latest.current = undefined
      setHeld(undefined)
      setError(undefined)
      setPartialId(undefined)
    },
  }
}

/** Nobody waits for it: what stays is forgotten in time. */
function retire({ peer, preview, isInstalled }: Held): void {
  if (!isInstalled) peer.call('plugins.cancelPreview', { previewId: preview.previewId }, { timeoutMs: CANCEL_MS }).catch(() => {})
}
