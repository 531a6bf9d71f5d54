/*
 * Edits the list of folders in which commands look for programs, by hand or by import. Typed lines
 * and imported folders end in the same store function, which replaces the whole list, and both
 * must be whole paths and keep to the same limit. An import goes in steps: read the folders from a
 * source, show those that are new, and store them once the person agrees. Reading from a terminal
 * first shows a warning that must be confirmed.
 */
import { useState } from 'react'

import { hostPlatform } from '../base/hostPlatform.ts'
import { requirePeer, useRpc } from '../base/rpc.ts'
import { useAction } from '../common/useAction.ts'
import { Button } from '../kit/Button.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { useT } from '../kit/texts.ts'
import { LinesField } from './LinesField.tsx'
import styles from './ProgramFolders.module.css'
import type { PermissionState } from './usePermissions.ts'

/**
 * Holds for the typed list and for stored and imported folders taken together. Exactly 200 still
 * pass; 201 are refused.
 */
const MOST_FOLDERS = 200

/** Where commands find programs, besides the folders that the system knows. */
export function ProgramFolders({ state: { data, connected, save } }: { state: PermissionState }) {
  const t = useT()
  // Also empty while data is still missing, so the import below can be drawn before the first
  // reading is done.
  const folders = data?.pathEntries ?? []
  const store = (pathEntries: string[]): Promise<boolean> => save({ pathEntries })
  return (
    <SettingsSection title={t('permissions.paths')}>
      {/* Above the field: what is said of its lines when it is left would move a button away from under the pointer. */}
      <FolderImport folders={folders} store={store} />
      <SettingsRow stacked label={t('permissions.paths')} note={t('permissions.pathsNote')}>
        <LinesField
          label={t('permissions.paths')}
          placeholder={t('permissions.pathsPlaceholder')}
          value={folders}
          disabled={!connected}
          fault={(lines) => (lines.length > MOST_FOLDERS || !lines.every(isWholePath) ? t('permissions.pathsInvalid') : undefined)}
          save={store}
        />
      </SettingsRow>
    </SettingsSection>
  )
}

/** Folders that another program on this computer knows, shown before they are taken. */
function FolderImport({ folders, store }: { folders: readonly string[]; store: (folders: string[]) => Promise<boolean> }) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  const [asking, setAsking] = useState(false)
  // Undefined means that nothing was read or that the result was put away. An empty array means
  // that a reading brought no usable folder, and then the line about nothing new appears.
  const [found, setFound] = useState<readonly string[]>()
  const read = async (source: 'process' | 'terminal'): Promise<void> => {
    setAsking(false)
    // The earlier result goes before the new reading starts, so that folders from one source can't
    // be applied while the other is being read.
    setFound(undefined)
    // The call gets the signal from run and gives up after 30 seconds. Without an answer, found
    // stays undefined and no result is shown.
    const answer = await run((signal) => requirePeer(peer).call('permissions.paths.discover', { source }, { signal, timeoutMs: 30_000 }))
    // A folder that is found from wherever a command runs could hold anything.
    setFound(answer?.paths.filter(isWholePath))
  }
  // Stored folders come first and keep their order, since a set keeps the place of the first
  // occurrence; new ones are added at the end.
  const merged = [...new Set([...folders, ...(found ?? [])])]
  // Cuts off the stored part, which takes for granted that the stored folders are distinct. With
  // folders [/a, /b] and found [/b, /c], merged is [/a, /b, /c] and fresh is [/c].
  const fresh = merged.slice(folders.length)
  return (
    <>
      <SettingsRow label={t('paths.import')} note={t('paths.importNote')}>
        <Button variant="secondary" disabled={!peer || busy} onClick={() => void read('process')}>{t('paths.process')}</Button>
        {hostPlatform() !== 'win32' && (
          <Button variant="secondary" disabled={!peer || busy} onClick={() => setAsking(true)}>{t('paths.terminal')}</Button>
        )}
      </SettingsRow>
      {asking && (
        <SettingsLine
          tone="warn"
          role="status"
          action={
            <>
              <Button variant="ghost" onClick={() => setAsking(false)}>{t('common.cancel')}</Button>
              <Button variant="secondary" onClick={() => void read('terminal')}>{t('paths.read')}</Button>
            </>
          }
        >
          {t('paths.shellWarning')}
        </SettingsLine>
      )}
      {busy && <SettingsLine role="status">{t('paths.loading')}</SettingsLine>}
      {error && <SettingsLine tone="danger" role="alert">{t('paths.error')}</SettingsLine>}
      {found && fresh.length === 0 && <SettingsLine role="status">{t('paths.nothingNew')}</SettingsLine>}
      {fresh.length > 0 && (
        <div className={styles['found']}>
          <ul>{fresh.map((folder) => <li key={folder}>{folder}</li>)}</ul>
          {merged.length > MOST_FOLDERS && <p role="alert">{t('paths.tooMany')}</p>}
          <div>
            <Button variant="ghost" onClick={() => setFound(undefined)}>{t('common.cancel')}</Button>
            <Button
              variant="secondary"
              disabled={merged.length > MOST_FOLDERS}
              onClick={() => void store(merged).then((stored) => stored && setFound(undefined))}
            >
              {t('paths.apply')}
            </Button>
          </div>
        </div>
      )}
    </>
  )
}

/** From the root of a disk or a network share, with no letters that can't be seen. */
export const isWholePath = (path: string): boolean => /^(?:\/|[A-Za-z]:[/\\]|\\\\)/.test(path) && !/[\p{Cc}\p{Cf}]/u.test(path)
