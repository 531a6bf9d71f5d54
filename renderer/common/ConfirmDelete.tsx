/*
 * Shows a dialog that runs the given removal when the person confirms. While it runs, the dialog
 * and its button are busy; without a connection the button is disabled.
 */
import type { TextKey } from '#contract/text/dictionary.ts'

import { useRpc } from '../base/rpc.ts'
import { Button } from '../kit/Button.tsx'
import { Overlay } from '../kit/dialog/Overlay.tsx'
import { useT } from '../kit/texts.ts'
import { useAction } from './useAction.ts'

export interface ConfirmDeleteProps {
  title: string
  note: string
  /** What the button says. */
  label: string
  remove: () => Promise<unknown>
  describe?: (failure: unknown) => TextKey
  close: () => void
}

/** Asks before something is forgotten that the application can't bring back. */
export function ConfirmDelete({ title, note, label, remove, describe, close }: ConfirmDeleteProps) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  const confirm = async (): Promise<void> => {
    // Only a removal that succeeded closes the dialog. After a failure it stays open with the
    // problem, and the person can try again.
    if (await run(remove, describe)) close()
  }
  return (
    <Overlay
      title={title}
      icon="trash"
      tone="red"
      busy={busy}
      close={close}
      problem={error && t(error)}
      action={<Button danger loading={busy} disabled={!peer} onClick={() => void confirm()}>{label}</Button>}
    >
      <p>{note}</p>
    </Overlay>
  )
}
