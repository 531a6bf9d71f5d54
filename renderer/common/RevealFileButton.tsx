/*
 * Asks the peer to reveal a file and shows a failure beside the button. The outer component mounts
 * the inner one anew for each source; the inner one holds the running request in a ref and what
 * came of it in state. A request ends with its answer, its time limit, a change of peer or the
 * unmounting.
 */
import { useEffect, useRef, useState } from 'react'

import type { PreviewSource } from '#contract/preview/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { type BrainPeer, useRpc } from '../base/rpc.ts'
import { Button, IconButton } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { IconTile } from '../kit/IconTile.tsx'
import { useInPopupMenu } from '../kit/menu/InPopupMenu.ts'
import { useT } from '../kit/texts.ts'
import styles from './RevealFileButton.module.css'

export interface RevealFileButtonProps {
  source: PreviewSource
  disabled?: boolean
  className?: string
  /** Shows just the icon. */
  compact?: boolean
}

const LIMIT_MS = 20_000

/** Shows a file in the system's file manager. */
export function RevealFileButton(props: RevealFileButtonProps) {
  // Another file starts afresh: what became of the last one does not concern it.
  return <RevealButton key={JSON.stringify(props.source)} {...props} />
}

/**
 * The peer is kept with the state because a result counts only for the connection on which it was
 * asked for.
 */
interface Attempt {
  peer: BrainPeer
  state: 'busy' | 'unsupported' | 'failed' | 'done'
}

function RevealButton({ source, disabled = false, className, compact = false }: RevealFileButtonProps) {
  const t = useT()
  const { peer } = useRpc()
  const isInMenu = useInPopupMenu()
  // A ref changes at once, unlike state, so a second click before the next render already finds
  // the request and does nothing.
  const request = useRef<AbortController>(undefined)
  const [attempt, setAttempt] = useState<Attempt>()
  const state = attempt?.peer === peer ? attempt?.state : undefined
  // Clearing the ref, too, lets a new peer be asked right away; otherwise the aborted request
  // would block it.
  useEffect(
    () => () => {
      request.current?.abort()
      request.current = undefined
    },
    [peer],
  )

  const reveal = async (): Promise<void> => {
    if (!peer || request.current) return
    const { signal } = (request.current = new AbortController())
    setAttempt({ peer, state: 'busy' })
    const end = (result: Attempt['state']): void => {
      // An aborted request must not report: its late end would clear the ref of a newer one and
      // overwrite its state.
      if (signal.aborted) return
      request.current = undefined
      setAttempt({ peer, state: result })
    }
    try {
      const limits = { signal, timeoutMs: LIMIT_MS }
      // A source with a run id names a changed file, another one an attachment of a message; each
      // has its own method.
      if ('runId' in source) await peer.call('changes.reveal', source, limits)
      else await peer.call('chat.revealAttachment', { id: source.attachmentId, messageId: source.messageId }, limits)
      end('done')
    } catch (error) {
      // Only the peer's own "unsupported" gets a text of its own; everything else, a timeout
      // included, counts as failed. Either way the button can be pressed again.
      end(error instanceof RpcError && error.code === RpcErrorCodes.unsupported ? 'unsupported' : 'failed')
    }
  }

  const label = t('log.revealFile')
  const press = { disabled: disabled || !peer || state === 'busy', onClick: () => void reveal() }
  return (
    <>
      {compact ? (
        <IconButton {...press} variant="ghost" label={label} title={label}>
          <Icon name="folder" size={14} />
        </IconButton>
      ) : (
        <Button {...press} variant="ghost" className={className}>
          {isInMenu ? <IconTile icon="folder" tone="neutral" size="sm" /> : <Icon name="folder" size={14} />}
          {label}
        </Button>
      )}
      {(state === 'unsupported' || state === 'failed') && (
        <p role="alert" className={styles['failure']}>{t(state === 'unsupported' ? 'log.unsupported' : 'log.actionError')}</p>
      )}
    </>
  )
}
