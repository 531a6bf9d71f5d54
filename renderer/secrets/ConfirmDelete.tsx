/*
 * A dialog that asks before deleting, whatever the thing may be. The caller brings the texts, the
 * deletion itself and the wording of its failures; the dialog runs it through useAction, which
 * supplies the busy state and the error shown under the note.
 */
import type { TextKey } from '#contract/text/dictionary.ts'

import { useRpc } from '../base/rpc.ts'
import { useAction } from '../common/useAction.ts'
import { Button } from '../kit/Button.tsx'
import { Overlay } from '../kit/dialog/Overlay.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { useT } from '../kit/texts.ts'

export interface ConfirmDeleteProps {
  title: string
  note: string
  /**
   * Makes its own call; the peer in this dialog serves only to disable the button while there is
   * no connection.
   */
  remove: () => Promise<unknown>
  describe: (failure: unknown) => TextKey
  close: () => void
}

/** Asks before something is forgotten that the application can't bring back. */
export function ConfirmDelete({ title, note, remove, describe, close }: ConfirmDeleteProps) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  const confirm = async (): Promise<void> => {
    // Closes only on a truthy result. After a failure the dialog stays, with the text that
    // describe chose for it.
    if (await run(remove, describe)) close()
  }
  return (
    <Overlay
      title={title}
      icon="trash"
      tone="red"
      busy={busy}
      close={close}
      footer={
        <>
          <Button variant="secondary" disabled={busy} onClick={close}>{t('common.cancel')}</Button>
          <Button danger loading={busy} disabled={!peer} onClick={() => void confirm()}>{t('connectors.secrets.deleteButton')}</Button>
        </>
      }
    >
      <p>{note}</p>
      {error && <SettingsLine tone="danger" role="alert">{t(error)}</SettingsLine>}
    </Overlay>
  )
}
