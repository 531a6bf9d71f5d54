/*
 * Lists the folders a Bot has worked in, and lets a person open one or have it forgotten.
 * `useUsedFolders` reads the list and repeats the read when an event concerns the Bot. Forgetting
 * goes through a dialog: the close button stores the folder in `asked`, `ForgetFolder` makes the
 * call, and on success the dialog closes, the count is shown and the list is read again.
 */
import { useEffect, useState } from 'react'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { TextKey } from '#contract/text/dictionary.ts'
import type { UsedFolder } from '#contract/topics/workplaceMethods.ts'

import { isDisconnected, requirePeer, useRpc, useRpcEvent } from '../base/rpc.ts'
import { useAction } from '../common/useAction.ts'
import { Button } from '../kit/Button.tsx'
import { CloseButton } from '../kit/CloseButton.tsx'
import { Overlay } from '../kit/dialog/Overlay.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { useT } from '../kit/texts.ts'

/**
 * Time limit in milliseconds for each call made here, reading the list included.
 */
const ACTION_MS = 20_000

/** Where the Bot has worked: its own folder first, then those that it was given. */
export function UsedFolders({ botId }: { botId: string }) {
  const t = useT()
  const { peer } = useRpc()
  const { folders, failed, reload } = useUsedFolders(botId)
  const { busy, error, run } = useAction()
  const [asked, setAsked] = useState<UsedFolder>()
  // Undefined means that nothing was forgotten yet, while 0 is a real result with a text of its
  // own. That is why the check below compares with undefined.
  const [inUse, setInUse] = useState<number>()
  const open = (folderId: string): Promise<unknown> =>
    run((signal) => requirePeer(peer).call('workplaces.reveal', { botId, folderId }, { signal, timeoutMs: ACTION_MS }), problemOf)
  // Shared by the home row and the listed folders. The folder's name goes into the `aria-label`
  // because the visible text is the same on every button. The home row sends the fixed id `home`
  // and doesn't depend on the list, so it is there even before the list is read.
  const openButton = (folderId: string, name: string) => (
    <Button variant="ghost" aria-label={`${name} · ${t('folders.open')}`} disabled={!peer || busy} onClick={() => void open(folderId)}>
      {t('folders.open')}
    </Button>
  )
  return (
    <SettingsSection title={t('folders.usedTitle')}>
      <SettingsRow icon="folder" tone="amber" label={t('folders.home')}>{openButton('home', t('folders.home'))}</SettingsRow>
      {folders?.map((folder) => (
        <SettingsRow key={folder.id} icon="folder" tone="amber" label={folder.name} note={folder.topics.map(({ title }) => title).join(' · ')}>
          {openButton(folder.id, folder.name)}
          <CloseButton
            label={t('folders.forgetNamed', { name: folder.name })}
            disabled={!peer || busy}
            onClick={() => {
              // Removes the result of the previous folder, which would otherwise stay visible
              // behind the question about this one.
              setInUse(undefined)
              setAsked(folder)
            }}
          />
        </SettingsRow>
      ))}
      {failed && (
        <SettingsLine tone="danger" role="alert" action={<Button variant="ghost" onClick={reload}>{t('common.retry')}</Button>}>
          {t('folders.usedError')}
        </SettingsLine>
      )}
      {error && <SettingsLine tone="danger" role="alert">{t(error)}</SettingsLine>}
      {inUse !== undefined && <SettingsLine tone="ok" role="status">{t(inUse > 0 ? 'folders.forgotten' : 'folders.forgottenUnused', { count: inUse })}</SettingsLine>}
      {asked && (
        <ForgetFolder
          botId={botId}
          folder={asked}
          close={() => setAsked(undefined)}
          onDone={(count) => {
            // The count comes from the answer to the call and not from the list, which may be
            // older.
            setInUse(count)
            reload()
          }}
        />
      )}
    </SettingsSection>
  )
}

interface ForgetFolderProps {
  botId: string
  folder: UsedFolder
  close: () => void
  /** With how many that still work there. */
  onDone: (inUse: number) => void
}

/**
 * Mounted only while a folder is asked about, so its busy and error state starts fresh each time.
 * It has its own `useAction`, which keeps its errors inside the dialog and apart from those of
 * opening a folder.
 */
function ForgetFolder({ botId, folder: { id: folderId, name, topicCount, routineCount }, close, onDone }: ForgetFolderProps) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  // One topic and two routines give 3 and the hint with a count; 0 picks the hint for an unused
  // folder.
  const inUse = topicCount + routineCount
  const forget = async (): Promise<void> => {
    const done = await run((signal) => requirePeer(peer).call('workplaces.forget', { botId, folderId }, { signal, timeoutMs: ACTION_MS }), problemOf)
    // Without an answer the dialog stays open, so the error can be read there and the person can
    // try again or cancel.
    if (!done) return
    close()
    onDone(done.inUse)
  }
  return (
    <Overlay
      title={t('folders.forgetNamed', { name })}
      icon="folder"
      tone="amber"
      busy={busy}
      close={close}
      footer={
        <>
          <Button variant="secondary" disabled={busy} data-dialog-initial-focus onClick={close}>{t('common.cancel')}</Button>
          <Button loading={busy} disabled={!peer} onClick={() => void forget()}>{t('folders.forget')}</Button>
        </>
      }
    >
      <p>{t(inUse > 0 ? 'folders.forgetHint' : 'folders.forgetHintUnused', { count: inUse })}</p>
      {error && <SettingsLine tone="danger" role="alert">{t(error)}</SettingsLine>}
    </Overlay>
  )
}

/**
 * Holds the list and whether the last read failed. `folders` stays undefined until a read
 * succeeds, which differs from an empty list.
 */
function useUsedFolders(botId: string) {
  const { peer } = useRpc()
  const [{ folders, failed }, setKnown] = useState<{ folders?: readonly UsedFolder[]; failed: boolean }>({ failed: false })
  const [revision, setRevision] = useState(0)
  // Changes nothing but the number the effect depends on, so the events, Retry and a finished
  // forget all go through the same read.
  const reload = (): void => setRevision((now) => now + 1)
  useRpcEvent('bots.changed', (changed) => changed.botId === botId && reload())
  // The sidebar event names a conversation, not a Bot, so the Bot's direct conversation is matched
  // by its key: for the id `a1` that is `dm:a1`.
  useRpcEvent('sidebar.changed', ({ conversationKey }) => conversationKey === `dm:${botId}` && reload())
  // A new read aborts the one before it, so answers can't arrive in the wrong order. A failure
  // drops the list and leaves the error line with Retry, while a lost connection leaves everything
  // as it was.
  useEffect(() => {
    const reading = new AbortController()
    const { signal } = reading
    peer?.call('workplaces.used', { botId }, { signal, timeoutMs: ACTION_MS }).then(
      (answer) => !signal.aborted && setKnown({ folders: answer.folders, failed: false }),
      (error: unknown) => !signal.aborted && !isDisconnected(error) && setKnown({ failed: true }),
    )
    return () => reading.abort()
  }, [peer, botId, revision])
  return { folders, failed, reload }
}

/**
 * Turns an error into a text key, not a finished text, so the caller translates it. An unsupported
 * call has its own message; everything else shares the general one.
 */
const problemOf = (error: unknown): TextKey =>
  error instanceof RpcError && error.code === RpcErrorCodes.unsupported ? 'log.unsupported' : 'log.actionError'
