import type { Approval } from '#contract/approvals/approval.ts'

import { useT } from '../kit/texts.ts'
import { factPlace } from '../wording/factPlace.ts'
import styles from './ApprovalCard.module.css'

/** A path by the folder that the person knows, in full under the pointer. */
export function FactPath({ approval, path }: { approval: Approval; path: string }) {
  const t = useT()
  const place = factPlace(path, approval)
  if (!place) return path
  const { path: inside, folder } = place
  if (!inside) return <span title={path}>{folder ?? t('folders.home')}</span>
  return (
    <span title={path}>
      {inside} <span className={styles['place']}>{folder ? t('facts.inFolder', { folder }) : t('facts.inHome')}</span>
    </span>
  )
}
