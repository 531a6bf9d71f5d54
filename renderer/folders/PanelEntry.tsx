import { Icon, type IconName } from '../kit/Icon.tsx'
import { IconTile, type TileTone } from '../kit/IconTile.tsx'
import styles from './FolderPicker.module.css'

export interface PanelEntryProps {
  icon?: IconName
  tone?: TileTone
  label: string
  title?: string | undefined
  /** Given, the entry is a choice that is the current one or not. */
  checked?: boolean
  disabled?: boolean
  /** Has the focus when the panel opens: pressed by mistake, it changes nothing. */
  initial?: boolean
  onClick: () => void
}

export function PanelEntry({ icon, tone = 'neutral', label, title, checked, disabled, initial, onClick }: PanelEntryProps) {
  return (
    <button type="button" title={title} aria-pressed={checked} disabled={disabled} data-initial-focus={initial} className={styles['entry']} onClick={onClick}>
      <IconTile icon={icon} tone={tone} />
      <span className={styles['label']}>{label}</span>
      {checked && <Icon name="check" size={16} />}
    </button>
  )
}
