/*
 * Commits the chosen files with a message that the person writes or a Bot drafts. The message
 * lives in the composer draft store under a key for the folder, and typing and drafting both write
 * to it through the same change function. Submitting sends paths and message over RPC; on success
 * the draft is emptied and the parent told, otherwise the text stays. The drafting hook keeps one
 * request at a time and puts its answer in only if the text is still what it was when the request
 * began.
 */
import { useEffect, useRef, useState } from 'react'

import type { GitIdentity } from '#contract/changes/status.ts'
import type { ChangesTarget } from '#contract/changes/target.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useComposerDraft } from '../../common/composerDrafts.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { TextArea } from '../../kit/TextArea.tsx'
import { TextField } from '../../kit/TextField.tsx'
import { useT } from '../../kit/texts.ts'
import { grouped } from '../../wording/amounts.ts'
import { changesErrorKey } from '../source/errors.ts'
import styles from './Uncommitted.module.css'

const COMMIT_MS = 200_000
const DRAFT_MS = 70_000

export interface CommitBoxProps {
  target: ChangesTarget
  botName: string
  /** What is committed, out of so many files. */
  paths: readonly string[]
  total: number
  /** Git knows nobody who could have written it. */
  needsAuthor: boolean
  isIsolated: boolean
  /** Why nothing can be committed now. What is written stays. */
  obstacle: string | undefined
  committed: (oid: string, message: string) => void
}

/** Commits the chosen files. Its text is the person's: it outlives the pane, and no draft takes its place. */
export function CommitBox({ target, botName, paths, total, needsAuthor, isIsolated, obstacle, committed }: CommitBoxProps) {
  const t = useT()
  const { peer } = useRpc()
  const { conversationKey, topicId, rootId } = target
  // The key holds all three parts, so each folder of a conversation or topic has a text of its
  // own. A missing topicId becomes null in the JSON and still gives a stable key.
  const [{ text }, change] = useComposerDraft(JSON.stringify(['commit', conversationKey, topicId, rootId]))
  const [author, setAuthor] = useState<GitIdentity>({ name: '', email: '' })
  const { busy, error, setError, run } = useAction()
  const drafting = useDrafting(text, (message) => change({ text: message }), setError)
  // Trimmed first, so a name of nothing but spaces counts as missing below.
  const identity = { name: author.name.trim(), email: author.email.trim() }
  const isReady = text.trim() !== '' && paths.length > 0 && !obstacle && (!needsAuthor || (identity.name !== '' && identity.email !== ''))
  const commit = async (): Promise<void> => {
    const message = text.trim()
    const result = await run(
      (signal) => requirePeer(peer).call('changes.commit', { conversationKey, topicId, rootId, paths: [...paths], message, ...(needsAuthor && { author: identity }) }, { signal, timeoutMs: COMMIT_MS }),
      changesErrorKey,
    )
    // Without a result the message stays, and the parent hears nothing.
    if (!result) return
    // Empties the draft only if it still holds what was committed, apart from space around it:
    // after committing "Fix typo", a draft of "Fix typo " is cleared, while "Fix typo in title"
    // stays.
    change((now) => (now.text.trim() === message ? { text: '' } : {}))
    committed(result.commit, message)
  }
  const draft = (): void => drafting.toggle((signal) => (
    requirePeer(peer).call('changes.draftMessage', { conversationKey, topicId, rootId, paths: [...paths] }, { signal, timeoutMs: DRAFT_MS })
  ))
  return (
    <form
      className={styles['commit']}
      onSubmit={(event) => {
        event.preventDefault()
        if (isReady) void commit()
      }}
    >
      <TextArea
        hideLabel
        label={t('changes.commit.message')}
        placeholder={t('changes.commit.placeholder')}
        rows={text === '' ? 1 : 4}
        maxLength={10_000}
        readOnly={busy}
        value={text}
        onChange={({ target: { value } }) => change({ text: value })}
      />
      {needsAuthor && (
        <div className={styles['author']}>
          <p>{t('changes.commit.authorMissing')}</p>
          <TextField hideLabel label={t('changes.commit.authorName')} placeholder={t('changes.commit.authorName')} maxLength={200} value={author.name} onChange={({ target: { value } }) => setAuthor({ ...author, name: value })} />
          <TextField hideLabel type="email" label={t('changes.commit.authorEmail')} placeholder={t('changes.commit.authorEmail')} maxLength={320} value={author.email} onChange={({ target: { value } }) => setAuthor({ ...author, email: value })} />
        </div>
      )}
      <div className={styles['actions']}>
        <Button type="submit" loading={busy} disabled={!isReady && !busy} title={t(isIsolated ? 'changes.commit.hooks' : 'changes.commit.notIsolated')}>{t('changes.commit.submit')}</Button>
        <Button variant="ghost" disabled={busy || paths.length === 0} onClick={draft}>
          {t(drafting.isRunning ? 'changes.commit.drafting' : 'changes.commit.draft', { name: botName })}
        </Button>
        <span>{paths.length === total ? t('changes.commit.all', { count: total }) : t('changes.commit.some', { count: grouped(paths.length), total: grouped(total) })}</span>
      </div>
      {obstacle && <p role="status">{obstacle}</p>}
      {drafting.wasKept && <p role="status">{t('changes.commit.kept')}</p>}
      {error && <p role="alert" className={styles['alert']}>{t(error)}</p>}
    </form>
  )
}

/** Lets a Bot write the message. Whatever the person writes meanwhile stays. */
function useDrafting(text: string, put: (message: string) => void, fail: ReturnType<typeof useAction>['setError']) {
  const [running, setRunning] = useState<AbortController>()
  const [wasKept, setKept] = useState(false)
  // The answer comes long after the render that asked, in which text and put are fixed. This ref
  // gives it the present ones.
  const latest = useRef({ text, put })
  // Has no dependency list because it must run after each render, or the comparison would use an
  // old text.
  useEffect(() => {
    latest.current = { text, put }
  })
  // Aborts the request when running changes or the box goes away. Setting running to undefined is
  // therefore what stops a draft; after an answer the abort finds the request finished and does
  // nothing.
  useEffect(() => () => running?.abort(), [running])
  const toggle = (ask: (signal: AbortSignal) => Promise<{ message: string }>): void => {
    if (running) return setRunning(undefined)
    const request = new AbortController()
    const { signal } = request
    setRunning(request)
    setKept(false)
    fail(undefined)
    void ask(signal).then(
      ({ message }) => {
        if (signal.aborted) return
        // Here text is what stood there when drafting began. If the box was empty then and "Fix"
        // has been typed since, the two differ: the answer is dropped and the person is told.
        if (latest.current.text === text) latest.current.put(message)
        else setKept(true)
        setRunning(undefined)
      },
      (error: unknown) => {
        // A stopped request may reject too, but that is no failure to show, and running may
        // already belong to a newer one.
        if (signal.aborted) return
        fail(changesErrorKey(error))
        setRunning(undefined)
      },
    )
  }
  return { isRunning: running !== undefined, wasKept, toggle }
}
