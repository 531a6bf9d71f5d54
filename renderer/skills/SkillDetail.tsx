/*
 * Shows one skill on a page of its own: its facts, its parameters, its steps and its files, with
 * buttons to try, edit and delete it. `useSkill` reads the content by id, and until there is some,
 * just the way back and a possible error are drawn. Trying sends a message through `send` and
 * editing opens the editor over the content on the page. Deleting and going back are left to the
 * owner of the page.
 */
import { useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { Skill } from '#contract/skills/skill.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { useAction } from '../common/useAction.ts'
import { Button } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { useTexts } from '../kit/texts.ts'
import { SkillEditor } from './editor/SkillEditor.tsx'
import { SkillFileList } from './files/SkillFileList.tsx'
import styles from './SkillDetail.module.css'
import { skillFacts } from './skillTexts.ts'
import { useSkill } from './useSkill.ts'

export interface SkillDetailProps {
  bot: Bot
  skillId: string
  /**
   * Blocks trying, editing and deleting; reading the skill and going back remain.
   */
  disabled: boolean
  /**
   * Without it there is no button for trying. It gives false when the message didn't get on its
   * way.
   */
  send: ((text: string) => Promise<boolean>) | undefined
  /**
   * Called at the click, with no question asked here, so whoever passes it has to ask before
   * anything is deleted.
   */
  onDelete: (skill: Skill) => void
  back: () => void
}

/** All that a skill says, with the files that belong to it. */
export function SkillDetail({ bot, skillId, disabled, send, onDelete, back }: SkillDetailProps) {
  const { t, language } = useTexts()
  // `isWhole` holds back editing alone: a skill that isn't there in full can be read, tried and
  // deleted, but not opened in the editor.
  const { content, isWhole, error, reload } = useSkill(skillId, back)
  // The editor is mounted while this is true and starts afresh from the current content each time
  // it opens.
  const [isEditing, setEditing] = useState(false)
  // Has its own busy state and problem, so a trial that fails shows beneath the buttons and not as
  // an error of reading the skill.
  const trial = useAction()
  const tryOut = async (name: string): Promise<void> => {
    // The message is written in the language of the person, with the name of the skill in it.
    const isSent = await trial.run(async () => send?.(t('skills.trialMessage', { name })))
    // Compared with false itself, since a result of undefined doesn't say that the message was
    // turned away.
    if (isSent === false) trial.setError('skills.trialBlocked' satisfies TextKey)
  }
  // The error and the content don't exclude each other, so a skill that was read can stay below
  // the line with the retry. Parts without content are left out: no section for parameters or
  // files if there are none. A parameter's description and default are each put after its name
  // with a dot, and a missing one leaves no stray dot behind. A skill that is off says so first
  // among its facts, and can't be tried.
  return (
    <article className={styles['detail']}>
      <Button variant="ghost" className={styles['back']} autoFocus onClick={back}>
        <Icon name="back" size={16} />
        {t('skills.back')}
      </Button>
      {error && <SettingsLine tone="danger" role="alert" action={<Button variant="ghost" onClick={reload}>{t('common.retry')}</Button>}>{t(error)}</SettingsLine>}
      {content && (
        <>
          <header className={styles['header']}>
            <h3>{content.skill.name}</h3>
            <p>{content.skill.description}</p>
            <p className={styles['facts']}>{[...(content.skill.enabled ? [] : [t('skills.off')]), skillFacts(content.skill, t, language)].join(' · ')}</p>
          </header>
          <div className={styles['actions']}>
            {send && <Button variant="secondary" loading={trial.busy} disabled={disabled || !content.skill.enabled} onClick={() => void tryOut(content.skill.name)}>{t('skills.trial')}</Button>}
            <Button variant="secondary" disabled={disabled || !isWhole} onClick={() => setEditing(true)}>{t('skills.edit')}</Button>
            <Button variant="ghost" danger disabled={disabled} onClick={() => onDelete(content.skill)}>{t('skills.delete')}</Button>
          </div>
          {trial.error && <p role="alert" className={styles['problem']}>{t(trial.error)}</p>}
          {content.document.params.length > 0 && (
            <SettingsSection title={t('skills.detail.params')}>
              {content.document.params.map(({ name, description, default: value }) => (
                <SettingsLine key={name}>
                  <strong>{name}</strong>
                  {[description, value && t('skills.detail.default', { value })].filter(Boolean).map((text) => ` · ${text}`)}
                </SettingsLine>
              ))}
            </SettingsSection>
          )}
          <SettingsSection title={t('skills.detail.steps')}>
            <pre className={styles['text']}>{content.document.body}</pre>
          </SettingsSection>
          {content.files.length > 0 && (
            <SettingsSection title={t('skills.detail.files')}>
              <SkillFileList label={t('skills.detail.files')} files={content.files} />
              <SettingsLine>{t('skills.detail.filesNote', { bot: bot.name })}</SettingsLine>
            </SettingsSection>
          )}
          {isEditing && <SkillEditor bot={bot} edited={content} close={() => setEditing(false)} />}
        </>
      )}
    </article>
  )
}
