/*
 * Lists the branches or tags of a repository page by page, and creates them or switches to a
 * branch. The hook at the end loads the list and says whether writing is allowed; the panel adds
 * the form, the buttons and the messages. Each write goes through one function, which sends the
 * head and branch the panel was drawn with, tells the caller to read the folder again, and reloads
 * the list if it succeeded.
 */
import { useEffect, useState } from 'react'

import { GitRefNameSchema } from '#contract/changes/git.ts'
import type { ChangeCommit, GitRef } from '#contract/changes/historyMethods.ts'
import type { ChangesGit } from '#contract/changes/status.ts'
import type { ChangesTarget } from '#contract/changes/target.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { isDisconnected, requirePeer, useRpc } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { SegmentedControl } from '../../kit/SegmentedControl.tsx'
import { TextField } from '../../kit/TextField.tsx'
import { useT } from '../../kit/texts.ts'
import { SHORT_OID } from '../history/oid.ts'
import { Screen } from '../pane/Screen.tsx'
import { changesErrorKey } from '../source/errors.ts'
import styles from './Refs.module.css'

const WRITE_MS = 200_000

export interface RefsPanelProps {
  target: ChangesTarget
  git: Extract<ChangesGit, { state: 'repo' }>
  /** What is open in the history; a new tag stands there. */
  commit: ChangeCommit | undefined
  running: boolean
  back: () => void
  /** Reads the folder again; after a switch it holds other files. */
  changed: (isSwitched: boolean) => void
}

type Kind = 'branch' | 'tag'

/** The branches and tags on this computer: goes to a branch, and makes new ones. */
export function RefsPanel({ target, git, commit, running, back, changed }: RefsPanelProps) {
  const t = useT()
  const { peer } = useRpc()
  const { conversationKey, topicId, rootId } = target
  const [kind, setKind] = useState<Kind>('branch')
  const [name, setName] = useState('')
  const [isDone, setDone] = useState(false)
  const list = useRefs(target, kind, git.head)
  const { busy, error, setError, run } = useAction()
  // The list's writable is undefined until the first answer arrives, so nothing can be written
  // before then. A repository without a head is blocked as well.
  const isBlocked = busy || running || !list.writable || !git.head
  // A tag marks the commit that is open in the history, if there is one. A new branch starts at
  // the head, whatever commit is open.
  const start = kind === 'tag' && commit ? commit.oid : git.head
  const trimmed = name.trim()

  const write = async (action: 'createBranch' | 'switchBranch' | 'createTag', ref: string, oid: string | null): Promise<void> => {
    const { head, branch } = git
    // The buttons are disabled in the same cases, but the form can also be submitted from the
    // keyboard, so the check is repeated here. It also narrows head and oid to strings for the
    // call.
    if (isBlocked || !head || !oid) return
    setDone(false)
    const result = await run(
      (signal) => requirePeer(peer).call('changes.refWrite', { conversationKey, topicId, rootId, action, name: ref, commit: oid, head, branch }, { signal, timeoutMs: WRITE_MS }),
      changesErrorKey,
    )
    // Called without a result too, so the folder is read again after a failure. Just a switch that
    // succeeded is reported as one.
    changed(result !== undefined && action === 'switchBranch')
    // After a failure the typed name stays in the field, ready for another try.
    if (!result) return
    setName('')
    setDone(true)
    // A new branch or tag leaves the head where it was, so the list's key wouldn't change by
    // itself and the new name would be missing.
    list.reload()
  }
  // An error of the last action hides one of the list. Retry clears the first and reloads the
  // list; it doesn't repeat the action.
  const failure = error ?? list.error
  return (
    <Screen title={t('changes.refs.title')} back={back} isBusy={busy}>
      <SegmentedControl
        label={t('changes.refs.title')}
        options={[{ value: 'branch', label: t('changes.refs.branches') }, { value: 'tag', label: t('changes.refs.tags') }]}
        value={kind}
        disabled={busy}
        onValueChange={(next) => {
          // The name, the success message and the error belong to the kind that was shown, so they
          // don't carry over to the other one.
          setKind(next)
          setName('')
          setDone(false)
          setError(undefined)
        }}
      />
      {running && <p>{t('changes.error.changes_busy')}</p>}
      {list.writable === false && !running && <p>{t('changes.refs.readonly')}</p>}
      {list.writable && start && (
        <form
          className={styles['form']}
          onSubmit={(event) => {
            event.preventDefault()
            if (GitRefNameSchema.safeParse(trimmed).success) void write(kind === 'branch' ? 'createBranch' : 'createTag', trimmed, start)
          }}
        >
          <TextField
            label={t(kind === 'branch' ? 'changes.refs.newBranch' : 'changes.refs.newTag')}
            description={t('changes.refs.fromCommit', { oid: start.slice(0, SHORT_OID) })}
            maxLength={200}
            disabled={running}
            value={name}
            onChange={({ target: { value } }) => setName(value)}
          />
          <Button type="submit" variant="secondary" loading={busy} disabled={isBlocked || !GitRefNameSchema.safeParse(trimmed).success}>
            {t(kind === 'branch' ? 'changes.refs.createBranch' : 'changes.refs.createTag')}
          </Button>
        </form>
      )}
      {failure && <p role="alert" className={styles['alert']}>{t(failure)} <Button variant="ghost" disabled={busy} onClick={() => { setError(undefined); list.reload() }}>{t('common.retry')}</Button></p>}
      {isDone && <p role="status">{t('changes.refs.done')}</p>}
      {list.isLoading && list.refs.length === 0 && <p role="status">{t('common.loading')}</p>}
      {!list.isLoading && list.refs.length === 0 && !failure && <p>{t('changes.refs.empty')}</p>}
      <ul className={styles['refs']}>
        {list.refs.map((ref) => {
          // A tag may have the same name as the current branch, so the kind is compared too.
          const isCurrent = kind === 'branch' && ref.name === git.branch
          return (
            <li key={ref.name} aria-current={isCurrent || undefined}>
              <div>
                <strong>{ref.name}</strong>
                <span><code>{ref.oid.slice(0, SHORT_OID)}</code>{ref.occupied && ` · ${t('changes.refs.occupied')}`}{isCurrent && ` · ${t('changes.refs.here')}`}</span>
              </div>
              {kind === 'branch' && !isCurrent && (
                <Button
                  variant="secondary"
                  aria-label={`${t('changes.refs.switch')} ${ref.name}`}
                  disabled={isBlocked || ref.occupied || !GitRefNameSchema.safeParse(ref.name).success}
                  onClick={() => void write('switchBranch', ref.name, ref.oid)}
                >
                  {t('changes.refs.switch')}
                </Button>
              )}
            </li>
          )
        })}
      </ul>
      {list.more && <Button variant="ghost" disabled={busy || list.isLoading} onClick={list.more}>{t('changes.refs.more')}</Button>}
    </Screen>
  )
}

interface Listed {
  /**
   * The key of the list that this state belongs to. State with another key is ignored when
   * drawing.
   */
  readonly of: string
  readonly refs: readonly GitRef[]
  readonly next: string | null
  readonly writable?: boolean
  readonly isLoading: boolean
  readonly error?: TextKey | undefined
}

/**
 * Loads one list of refs and adds further pages to it. The target, kind, head and round form a
 * key, and both the kept state and the cursor carry the key they were made for.
 */
function useRefs({ conversationKey, topicId, rootId }: ChangesTarget, kind: Kind, head: string | null) {
  const { peer } = useRpc()
  const [after, setAfter] = useState<{ of: string; cursor: string }>()
  const [round, setRound] = useState(0)
  const key = [conversationKey, topicId, rootId, kind, head, round].join(' ')
  const begun: Listed = { of: key, refs: [], next: null, isLoading: true }
  const [kept, setKept] = useState(begun)
  // When the key changes, the old list is dropped in the same render, so tags don't show under
  // branches while the request runs.
  const listed = kept.of === key ? kept : begun
  // A cursor from another list is ignored, so a new key begins at the first page.
  const cursor = after?.of === key ? after.cursor : undefined
  useEffect(() => {
    const request = new AbortController()
    const { signal } = request
    void peer?.call('changes.refs', { conversationKey, topicId, rootId, kind, ...(cursor !== undefined && { after: cursor }) }, { signal }).then(
      ({ refs, next, writable }) => {
        if (signal.aborted) return
        setKept((last) => {
          const known = last.of === key ? last.refs : []
          // Merged by name, because pages can overlap: a and b followed by b and c give a, b, c,
          // with the newer b in its old place.
          return { of: key, refs: [...new Map([...known, ...refs].map((ref) => [ref.name, ref])).values()], next, writable, isLoading: false }
        })
      },
      (error: unknown) => {
        // A lost connection isn't shown as an error. The effect runs again when the peer changes.
        if (signal.aborted || isDisconnected(error)) return
        // Refs that were already loaded for this key stay beside the error; for a new key the list
        // is empty.
        setKept((last) => ({ of: key, refs: [], next: null, ...(last.of === key && last), isLoading: false, error: changesErrorKey(error) }))
      },
    )
    return () => request.abort()
  }, [peer, conversationKey, topicId, rootId, kind, key, cursor])
  const { next } = listed
  return {
    ...listed,
    // A higher round makes a new key, which empties the list and asks for its first page.
    reload: () => setRound((last) => last + 1),
    more: next === null ? undefined : () => {
      setKept({ ...listed, isLoading: true })
      setAfter({ of: key, cursor: next })
    },
  }
}
