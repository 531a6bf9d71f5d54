/*
 * Asks for confirmation before an installation is removed, starts the removal and follows it to
 * its end. The connections that go with it are read page by page, and the button stays locked
 * until the last page has been loaded. Starting returns an operation that is handed to operations
 * for tracking; uninstallPresentation then derives progress, failure and completion from the
 * tracked rows, the installation and the listed connections. Once that says removed, an effect
 * calls done.
 */
import { useCallback, useEffect, useEffectEvent, useRef } from 'react'

import type { BuiltinApp } from '#contract/connectors/apps.ts'
import type { PluginInstallation } from '#contract/plugins/installation.ts'

import type { BrainPeer } from '../../base/rpc.ts'
import { Button } from '../../kit/Button.tsx'
import { Chip } from '../../kit/Chip.tsx'
import { Overlay } from '../../kit/dialog/Overlay.tsx'
import { SettingsLine } from '../../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../../kit/settings/SettingsSection.tsx'
import { useTexts } from '../../kit/texts.ts'
import { ConnectorFeedback } from '../basics/ConnectorFeedback.tsx'
import { ConnectorPagination } from '../basics/ConnectorPagination.tsx'
import { connectorName, connectorTone } from '../basics/connectorState.ts'
import { useConnectorAction } from '../basics/useConnectorAction.ts'
import type { ConnectorOperations } from '../basics/useConnectorOperations.ts'
import { useConnectorPage } from '../basics/useConnectorPage.ts'
import styles from './details.module.css'
import { uninstallPresentation } from './uninstallPresentation.ts'

const PAGE = 50

export interface UninstallPluginProps {
  installation: PluginInstallation
  name: string
  skillCount: number
  apps: readonly BuiltinApp[]
  snapshot: number
  operations: ConnectorOperations
  changed: () => void
  /** Called once, when it is gone. */
  done: () => void
  close: () => void
}

/** Removes an installation with all its connections, after a look at what goes. */
export function UninstallPlugin({ installation, name, skillCount, apps, snapshot, operations, changed, done, close }: UninstallPluginProps) {
  const { t, language } = useTexts()
  const { id: installationId, revision: expectedRevision } = installation
  const list = useConnectorPage(
    useCallback(
      (peer: BrainPeer, signal: AbortSignal, cursor: string | undefined) => peer.call('connectors.list', { installationId, limit: PAGE, ...(cursor !== undefined && { cursor }) }, { signal }),
      [installationId],
    ),
    { snapshot, keepPlace: true },
  )
  const { run, busy, error, disabled } = useConnectorAction(changed)
  const { pending, removed, status, retryableCleanup, recoverable } = uninstallPresentation(installation, operations.rows, list.value?.items)
  // Remembers across renders that done was called. Without it, removed going back to false and
  // then to true would report the end twice.
  const wasTold = useRef(false)
  // The effect reaches the newest done through this, without listing it as a dependency and
  // running again when the caller passes a new function.
  const tellDone = useEffectEvent(done)
  useEffect(() => {
    if (!removed || wasTold.current) return
    wasTold.current = true
    tellDone()
  }, [removed])

  const remove = async (): Promise<void> => {
    // Sends the revision that the dialog was opened with or last given, so the request refers to
    // the installation as shown.
    const started = await run((peer, signal) => peer.call('plugins.uninstall', { installationId, expectedRevision }, { signal }))
    // The null stands for the connection: uninstallPresentation counts a row as a removal only if
    // its connectorId is null. If the call brought no answer, there is nothing to track.
    if (started) operations.track(started.operationId, installationId, null)
  }
  // True once a page is loaded without error and no further page follows. With more than 50
  // connections the person has to page to the end before the button works.
  const isSeen = list.value !== undefined && !list.error && !list.next
  // A failed cleanup is usually recoverable as well, so it is tested first; otherwise its more
  // exact label would never show in that case.
  const label = retryableCleanup ? 'connectors.cleanupRetry' : recoverable ? 'connectors.uninstallRetry' : 'connectors.uninstall'
  return (
    <Overlay
      title={t('connectors.uninstallNamed', { name })}
      icon="trash"
      tone="red"
      busy={busy}
      close={close}
      problem={error && t(error)}
      action={<Button danger loading={busy || (pending && !removed)} disabled={disabled || pending || !isSeen} onClick={() => void remove()}>{t(label)}</Button>}
    >
      <div className={styles['details']}>
        <p>{t('connectors.uninstallConnections')}{skillCount > 0 && ` ${t('connectors.uninstallSkillsKept')}`}</p>
        {(list.value?.items.length ?? 0) > 1 && (
          <SettingsSection title={t('connectors.uninstallList')}>
            {list.value?.items.map((connector) => (
              <SettingsRow key={connector.id} label={connectorName(connector, apps, language)}><Chip tone={connectorTone(connector.status)}>{t(`connectors.status.${connector.status}`)}</Chip></SettingsRow>
            ))}
          </SettingsSection>
        )}
        <ConnectorFeedback loading={false} error={list.error} retry={list.refresh} />
        <ConnectorPagination {...list} disabled={list.loading || busy} />
        {status && !removed && (
          <SettingsLine
            role="status"
            tone={recoverable ? 'danger' : undefined}
            action={status === 'connectors.uninstallUnknown' && <Button variant="secondary" onClick={operations.check}>{t('connectors.checkOperation')}</Button>}
          >
            {t(status)}
          </SettingsLine>
        )}
      </div>
    </Overlay>
  )
}
