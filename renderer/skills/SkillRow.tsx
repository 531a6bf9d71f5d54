import { useState } from 'react'

import type { Skill } from '#contract/skills/skill.ts'

import { IconButton } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { IconTile } from '../kit/IconTile.tsx'
import { ContextMenu, MenuItem } from '../kit/menu/ContextMenu.tsx'
import { Switch } from '../kit/Switch.tsx'
import { useTexts } from '../kit/texts.ts'
import styles from './SkillRow.module.css'
import { skillFacts } from './skillTexts.ts'

export interface SkillRowProps {
  skill: Skill
  disabled: boolean
  /** The person comes back from it. */
  isLast: boolean
  open: () => void
  remove: () => void
  setEnabled: (enabled: boolean) => void
}

export function SkillRow({ skill, disabled, isLast, open, remove, setEnabled }: SkillRowProps) {
  const { t, language } = useTexts()
  const [opener, setOpener] = useState<HTMLElement>()
  const { name, description, source, enabled } = skill
  const place = opener?.getBoundingClientRect()
  const choose = (work: () => void) => (): void => {
    setOpener(undefined)
    work()
  }
  return (
    <div className={styles['row']} data-off={!enabled || undefined}>
      <button type="button" autoFocus={isLast} className={styles['main']} title={description} onClick={open}>
        <IconTile icon="puzzle" tone={source === 'team' ? 'violet' : 'blue'} size="lg" />
        <span className={styles['text']}>
          <span className={styles['name']}>{name}</span>
          <span className={styles['facts']}>{skillFacts(skill, t, language)}</span>
        </span>
      </button>
      <IconButton
        variant="ghost"
        label={t('skills.rowActions', { name })}
        aria-haspopup="menu"
        aria-expanded={opener !== undefined}
        onClick={({ currentTarget }) => setOpener(opener ? undefined : currentTarget)}
      >
        <Icon name="more" size={16} />
      </IconButton>
      <Switch label={t('skills.enable', { name })} checked={enabled} disabled={disabled} onCheckedChange={setEnabled} />
      {opener && place && (
        <ContextMenu label={t('skills.rowActions', { name })} opener={opener} x={place.left} y={place.bottom + 4} close={() => setOpener(undefined)}>
          <MenuItem icon="puzzle" onClick={choose(open)}>{t('skills.view')}</MenuItem>
          {!disabled && <MenuItem icon="trash" danger onClick={choose(remove)}>{t('skills.delete')}</MenuItem>}
        </ContextMenu>
      )}
    </div>
  )
}
