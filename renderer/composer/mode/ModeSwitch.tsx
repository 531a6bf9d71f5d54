import type { ExecutionMode } from '#contract/execution/mode.ts'

import { SegmentedControl } from '../../kit/SegmentedControl.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './ModeSwitch.module.css'

export interface ModeControl {
  mode: ExecutionMode
  /** The mode is known and can be changed. */
  ready: boolean
  change: (mode: ExecutionMode) => void
}

/** Whether the Bot does what it is told, or only plans it. */
export function ModeSwitch({ mode, ready, change }: ModeControl) {
  const t = useT()
  return (
    <SegmentedControl
      label={t('agentWork.messageMode')}
      className={styles['switch']}
      disabled={!ready}
      value={mode}
      onValueChange={change}
      options={[
        { value: 'execute', label: t('execution.execute'), title: t('agentWork.executeDescription') },
        { value: 'plan', label: t('execution.plan'), title: t('agentWork.planDescription') },
      ]}
    />
  )
}
