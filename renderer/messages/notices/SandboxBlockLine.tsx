/*
 * Tells what the sandbox blocked and offers one way on: the website's own controls when the block
 * names a website, otherwise a link to the permission settings.
 */
import { useNavigation } from '../../base/navigation.ts'
import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import { sandboxBlockText } from '../../wording/sandboxBlock.ts'
import { BlockedWebsite } from './BlockedWebsite.tsx'
import styles from './notices.module.css'
import type { AgentWarning } from './stepNotices.ts'

/** What the sandbox stopped, and what the person can do about it. */
export function SandboxBlockLine({ notice }: { notice: AgentWarning }) {
  const t = useT()
  const { openSettings } = useNavigation()
  const { sandbox } = notice
  // A warning needn't carry a block, and without one there is nothing to word. The hooks come
  // before this return so that they run on each render.
  if (!sandbox) return null
  return (
    <div role="note" className={styles['warning']}>
      <Icon name="shield" size={14} />
      <div>
        <p>{sandboxBlockText(sandbox, t)}</p>
        {sandbox.website ? (
          <BlockedWebsite noticeId={notice.id} rule={sandbox.rule} website={sandbox.website} />
        ) : (
          <button type="button" className={styles['link']} onClick={() => openSettings('permissions')}>{t('tool.sandboxSeePermissions')}</button>
        )}
      </div>
    </div>
  )
}
