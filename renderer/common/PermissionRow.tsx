/*
 * Shows one permission as a row of settings with its levels side by side. An overridden level gets
 * a mark and a button to restore the general one next to the label. The row keeps nothing itself:
 * the owner holds the level and is told of each choice.
 */
import { Button } from '../kit/Button.tsx'
import { Chip } from '../kit/Chip.tsx'
import type { IconName } from '../kit/Icon.tsx'
import type { TileTone } from '../kit/IconTile.tsx'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { useT } from '../kit/texts.ts'
import styles from './PermissionRow.module.css'

export interface PermissionRowProps<Level extends string> {
  /** Names the kind of action, and the choice too. */
  label: string
  value: Level
  options: readonly { value: Level; label: string }[]
  /** A Bot or group has its own level in place of the general one. */
  overridden?: boolean
  disabled?: boolean
  change: (level: Level) => void
  /**
   * Reached only through the button that an overridden row shows, so it should be given together
   * with `overridden`.
   */
  restore?: () => void
  note?: string
  icon?: { name: IconName; tone: TileTone }
}

/**
 * The type parameter ties the value, the options and the callback to the same set of levels.
 */
export function PermissionRow<Level extends string>({
  label,
  value,
  options,
  overridden = false,
  disabled = false,
  change,
  restore,
  note,
  icon,
}: PermissionRowProps<Level>) {
  const t = useT()
  // The row takes this node as its label, while the control below gets the plain text as its name.
  const name = (
    <span className={styles['name']}>
      {label}
      {overridden && (
        <>
          <Chip tone="warn">{t('panel.overridden')}</Chip>
          <Button
            variant="ghost"
            aria-label={t('panel.restoreNamed', { name: label })}
            disabled={disabled}
            className={styles['restore']}
            onClick={restore}
          >
            {t('panel.restore')}
          </Button>
        </>
      )}
    </span>
  )
  return (
    <SettingsRow label={name} note={note} {...(icon && { icon: icon.name, tone: icon.tone })}>
      <SegmentedControl label={label} options={options} value={value} onValueChange={change} disabled={disabled} />
    </SettingsRow>
  )
}
