import { useCallback, useEffect, useState } from 'react'

import type { AppStorage } from '#contract/app/methods.ts'

import { isDisconnected, useRpc } from '../base/rpc.ts'
import { formatBytes } from '../common/formatBytes.ts'
import { Button } from '../kit/Button.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { useT } from '../kit/texts.ts'
import styles from './StorageUse.module.css'

/** What the data folder takes up, and what for. A new revision measures it again. */
export function StorageUse({ revision }: { revision: number }) {
  const t = useT()
  const { storage, failed, read } = useStorage(revision)
  if (failed) {
    return (
      <SettingsLine tone="danger" role="alert" action={<Button variant="ghost" onClick={read}>{t('common.retry')}</Button>}>
        {t('settings.storageUsageError')}
      </SettingsLine>
    )
  }
  const total = storage && formatBytes(storage.totalBytes)
  return (
    <SettingsRow
      stacked
      label={
        <span className={styles['label']}>
          {t('settings.storageUsage')}
          <span role="status">{total ? (storage.truncated ? t('settings.storageUsageTruncated', { total }) : total) : t('settings.storageUsageLoading')}</span>
        </span>
      }
    >
      <Parts categories={storage?.categories} />
    </SettingsRow>
  )
}

function Parts({ categories }: { categories: AppStorage['categories'] | undefined }) {
  const t = useT()
  const parts = [
    { name: 'chats', bytes: (categories?.databaseBytes ?? 0) + (categories?.botsAndMediaBytes ?? 0) },
    { name: 'runtimes', bytes: categories?.runtimesBytes ?? 0 },
    { name: 'logs', bytes: categories?.logsAndCacheBytes ?? 0 },
    { name: 'other', bytes: categories?.otherBytes ?? 0 },
  ] as const
  return (
    <div className={styles['parts']}>
      <div aria-hidden className={styles['bar']}>
        {parts.map(({ name, bytes }) => bytes > 0 && <span key={name} data-part={name} style={{ flexGrow: bytes }} />)}
      </div>
      <ul>
        {parts.map(({ name, bytes }) => (
          <li key={name} data-part={name}>
            {t(`settings.storage.${name}`)}
            <span>{categories ? formatBytes(bytes) : '–'}</span>
          </li>
        ))}
      </ul>
    </div>
  )
}

function useStorage(revision: number) {
  const { peer } = useRpc()
  const [{ storage, failed }, setKnown] = useState<{ storage?: AppStorage; failed: boolean }>({ failed: false })
  const [reads, setReads] = useState(0)
  useEffect(() => {
    const reading = new AbortController()
    peer?.call('app.storageInfo', undefined, { signal: reading.signal, timeoutMs: 20_000 }).then(
      (next) => !reading.signal.aborted && setKnown({ storage: next, failed: false }),
      (error: unknown) => !reading.signal.aborted && !isDisconnected(error) && setKnown({ failed: true }),
    )
    return () => reading.abort()
  }, [peer, revision, reads])
  const read = useCallback(() => {
    setKnown({ failed: false })
    setReads((now) => now + 1)
  }, [])
  return { storage, failed, read }
}
