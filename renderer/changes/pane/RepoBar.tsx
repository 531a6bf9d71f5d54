/*
 * Shows which folder the pane looks at and the state of its repository. With more than one choice
 * the folder is a select that calls openRoot, otherwise a plain name. Beside it stands either a
 * chip that says why there is no branch, or a button with the branch that calls openRefs. The
 * counts against the upstream and the actions passed as children follow.
 */
import type { ReactNode } from 'react'

import type { ChangeRoot, ChangesGit, ChangesStatus } from '#contract/changes/status.ts'

import { Button } from '../../kit/Button.tsx'
import { Chip } from '../../kit/Chip.tsx'
import { AppSelect } from '../../kit/combobox/AppSelect.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './Bars.module.css'

export interface RepoBarProps {
  status: Pick<ChangesStatus, 'root' | 'roots' | 'git'>
  isGroup: boolean
  /** Without an id, the main folder. */
  openRoot: (rootId: string | undefined) => void
  openRefs: () => void
  /** What can be done with the repository. */
  children?: ReactNode
}

/** Which folder is shown, on which branch, and how that stands to the one that it follows. */
export function RepoBar({ status: { root, roots, git }, isGroup, openRoot, openRefs, children }: RepoBarProps) {
  const t = useT()
  // The root with the id home gets a translated name that depends on isGroup; the others show
  // their own.
  const nameOf = ({ id, name }: ChangeRoot): string => (id === 'home' ? t(isGroup ? 'changes.repo.groupFolder' : 'changes.repo.ownFolder') : name)
  // From a working copy the way leads back to the folders.
  const choices = roots.filter(({ kind, id }) => kind !== 'worktree' || id === root.id)
  // Choosing this root passes undefined to openRoot, which stands for the main folder. Other
  // choices pass their id.
  const primary = roots.find(({ role, kind }) => role === 'primary' && kind !== 'worktree')
  // Undefined means that there is no repository. A repository without a current branch still gets
  // a text here, so its button stays and the refs can be opened.
  const branch = git.state === 'repo' ? (git.branch ?? t('changes.repo.detached')) : undefined
  return (
    <div className={styles['repository']}>
      {choices.length > 1 ? (
        <AppSelect
          variant="pill"
          hideLabel
          label={t('changes.repo.folder')}
          value={root.id}
          options={choices.map((each) => (
            { value: each.id, title: each.path, label: each.role === 'readonly' ? t('changes.repo.readonlyOption', { name: nameOf(each) }) : nameOf(each) }
          ))}
          change={(id) => openRoot(id === primary?.id ? undefined : id)}
        />
      ) : (
        <span title={root.path} className={styles['folder']}><Icon name="folder" size={16} /><span>{nameOf(root)}</span></span>
      )}
      {root.role === 'readonly' && <Chip>{t('changes.repo.readonly')}</Chip>}
      {branch === undefined ? (
        <Chip>{t(git.state === 'none' && git.reason === 'git_unavailable' ? 'changes.repo.noGit' : 'changes.repo.notRepo')}</Chip>
      ) : (
        <Button variant="ghost" aria-label={`${t('changes.refs.title')} · ${branch}`} title={`${t('changes.refs.title')} · ${branch}`} className={styles['branch']} onClick={openRefs}>
          <Icon name="branch" size={16} />
          <span>{branch}</span>
        </Button>
      )}
      <Upstream git={git} />
      {children && <div className={styles['actions']}>{children}</div>}
    </div>
  )
}

/** As this computer last saw it; nothing is fetched for it. */
function Upstream({ git }: { git: ChangesGit }) {
  const t = useT()
  // Without a repository or an upstream both counts become zero, so nothing is drawn, just as for
  // a branch that is level with its upstream.
  const { ahead, behind } = (git.state === 'repo' && git.upstream) || { ahead: 0, behind: 0 }
  if (ahead + behind === 0) return null
  // With 2 ahead and 0 behind the text for ahead is used with count 2; with 2 and 3 the text that
  // names both.
  const text = ahead && behind ? t('changes.repo.aheadBehind', { ahead, behind }) : ahead ? t('changes.repo.ahead', { count: ahead }) : t('changes.repo.behind', { count: behind })
  return <span title={t('changes.repo.upstreamTitle')} className={styles['upstream']}>{text}</span>
}
