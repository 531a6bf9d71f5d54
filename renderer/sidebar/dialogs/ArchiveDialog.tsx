/*
 * Asks for a confirmation and then archives or deletes one Bot or group. The kind of target and
 * `forGood` together choose the texts and one of four calls to the peer. The call runs through
 * `useAction`, whose busy flag and error feed the overlay. On success the dialog closes, the
 * caller is told, and the view leaves the conversation if it was the open one.
 */
import { RpcError } from '#contract/rpc/errors.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { useNavigation } from '../../base/navigation.ts'
import { requirePeer, useRpc } from '../../base/rpc.ts'
import { actionError } from '../../common/actionError.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { Overlay } from '../../kit/dialog/Overlay.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './dialogs.module.css'

export interface ArchiveDialogProps {
  /** A Bot, or a group. */
  target: { botId: string; name: string } | { groupId: string; name: string }
  /** It is in the archive already, and goes for good. */
  forGood?: boolean
  close: () => void
  /**
   * Runs after `close`, and only when the call succeeded.
   */
  onDone?: () => void
}

const LIMIT_MS = 30_000

/** Asks before a Bot or a group leaves the sidebar, or the archive. */
export function ArchiveDialog({ target, forGood = false, close, onDone }: ArchiveDialogProps) {
  const t = useT()
  const { peer } = useRpc()
  const { view, navigate } = useNavigation()
  const { busy, error, run } = useAction()
  const isGroup = 'groupId' in target
  // Serves as the heading and as the label of the button. A group with `forGood` gets
  // `workspace.dissolveArchived`, a Bot without it `workspace.archiveBot`.
  const title = t(forGood ? (isGroup ? 'workspace.dissolveArchived' : 'workspace.deletePermanently') : isGroup ? 'group.archive' : 'workspace.archiveBot')
  const confirm = async (): Promise<void> => {
    const done = await run(async (signal) => {
      // Asked for inside the action, so that an error thrown here takes the same way as a failed
      // call.
      const brain = requirePeer(peer)
      const options = { signal, timeoutMs: LIMIT_MS }
      if ('groupId' in target) {
        const { groupId } = target
        return forGood ? brain.call('groups.delete', { groupId, confirmed: true }, options) : brain.call('groups.archive', { groupId }, options)
      }
      const { botId } = target
      return forGood ? brain.call('bots.delete', { botId, confirmed: true }, options) : brain.call('bots.archive', { botId }, options)
    }, problemOf)
    // After a failure the dialog stays open, so that the problem can be read and the button
    // pressed again.
    if (!done) return
    close()
    onDone?.()
    // Nobody stays in a conversation that is gone.
    if (view.name === 'chat' && ('groupId' in target ? view.groupId === target.groupId : view.botId === target.botId)) navigate({ name: 'chat' })
  }
  return (
    <Overlay
      title={title}
      icon={forGood ? 'trash' : 'archive'}
      tone="red"
      busy={busy}
      close={close}
      problem={error && t(error)}
      action={<Button danger={forGood} loading={busy} disabled={!peer} onClick={() => void confirm()}>{title}</Button>}
    >
      <p className={styles['name']}>{target.name}</p>
      <p>{t(forGood ? (isGroup ? 'group.confirmPermanent' : 'workspace.confirmPermanent') : isGroup ? 'group.archiveHint' : 'workspace.confirmBot')}</p>
    </Overlay>
  )
}

/**
 * One error message has a text of its own, matched by its exact wording; the others go to
 * `actionError`. As a `const` below the component it is not yet set while the module loads, but
 * `confirm` reads it only on a click.
 */
const problemOf = (error: unknown): TextKey =>
  error instanceof RpcError && error.message === 'bot_archive_has_groups' ? 'workspace.deleteBotHasGroups' : actionError(error)
