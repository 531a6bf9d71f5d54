/*
 * Draws one skill in the list: a wide button that opens it, a menu, and a switch that turns it on
 * or off. The row holds no state; the switch shows what `skill` says and moves when a changed
 * skill comes in.
 */
import type { Skill } from '#contract/skills/skill.ts'

import { IconTile } from '../kit/IconTile.tsx'
import { MoreMenu } from '../kit/menu/MoreMenu.tsx'
import { Switch } from '../kit/Switch.tsx'
import { useTexts } from '../kit/texts.ts'
import styles from './SkillRow.module.css'
import { skillFacts } from './skillTexts.ts'

export interface SkillRowProps {
  skill: Skill
  /**
   * Locks the switch and takes deleting out of the menu. Opening stays possible, since reading
   * changes nothing.
   */
  disabled: boolean
  /** The person comes back from it. */
  isLast: boolean
  open: () => void
  /**
   * Asks for the deletion; the row stays until the skill is gone from the list.
   */
  remove: () => void
  setEnabled: (enabled: boolean) => void
}

export function SkillRow({ skill, disabled, isLast, open, remove, setEnabled }: SkillRowProps) {
  const { t, language } = useTexts()
  const { name, description, source, enabled } = skill
  // `autoFocus` acts when the button is mounted, so `isLast` has an effect on a row that appears
  // anew, not on one already there. An enabled skill gets undefined for `data-off`, which leaves
  // the attribute out.
  return (
    <div className={styles['row']} data-off={!enabled || undefined}>
      <button type="button" autoFocus={isLast} className={styles['main']} title={description} onClick={open}>
        <IconTile icon="puzzle" tone={source === 'team' ? 'violet' : 'blue'} size="lg" />
        <span className={styles['text']}>
          <span className={styles['name']}>{name}</span>
          <span className={styles['facts']}>{skillFacts(skill, t, language)}</span>
        </span>
      </button>
      <MoreMenu
        label={t('skills.rowActions', { name })}
        entries={[{ icon: 'puzzle', label: t('skills.view'), onClick: open }, !disabled && { icon: 'trash', danger: true, label: t('skills.delete'), onClick: remove }]}
      />
      <Switch label={t('skills.enable', { name })} checked={enabled} disabled={disabled} onCheckedChange={setEnabled} />
    </div>
  )
}
