/*
 * Takes the person from a step to the page that its settings action names: `connections` is
 * reached as the page `connectors` through `openPage`, while the other values go to `openSettings`
 * as they are.
 */
import type { ToolSettingsAction } from '#contract/tools/toolCall.ts'

import { useNavigation } from '../../base/navigation.ts'
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './ToolCallRow.module.css'

/** Leads to the settings that a step lacked something of. */
export function OpenSettingsButton({ page }: Pick<Extract<ToolSettingsAction, { kind: 'open_settings' }>, 'page'>) {
  const t = useT()
  const { openSettings, openPage } = useNavigation()
  return (
    <div className={styles['promote']}>
      <Button variant="secondary" onClick={() => (page === 'connections' ? openPage('connectors') : openSettings(page))}>{t('veskSettings.openSettings')}</Button>
    </div>
  )
}
