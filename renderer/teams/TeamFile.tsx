/*
 * Lays out what a team file holds before anything is made from it: a section for each Bot with its
 * rights, skills and texts, then one for each group. It draws only the preview that it is given
 * and calls nothing itself. The files of a skill are read through SkillReading, under that skill's
 * own previewId.
 */
import type { TeamPreview } from '#contract/teams/methods.ts'

import { Avatar, botAvatarLook } from '../kit/Avatar.tsx'
import { Chip } from '../kit/Chip.tsx'
import { Disclosure } from '../kit/Disclosure.tsx'
import { useT } from '../kit/texts.ts'
import { permissionItems } from '../roles/permissionItems.ts'
import { SkillReading } from '../skills/import/SkillReading.tsx'
import styles from './TeamFile.module.css'

/** All that a file would make, for the person to read before it does. */
export function TeamFile({ preview: { bots, groups } }: { preview: TeamPreview }) {
  const t = useT()
  // Summed over all Bots, so 1 left out of one and 2 of another give a single line that says 3. At
  // 0 there is no line.
  const leftOut = bots.reduce((total, bot) => total + bot.leftOut, 0)
  // The index is part of a Bot's key because two Bots in a file may share a name. A Bot without
  // permissions gets no row of chips. Its prompt and norms are joined by a blank line, and the
  // filter drops an empty one so that no gap is left in its place.
  return (
    <div className={styles['file']}>
      <p>{t('teams.review')}</p>
      {bots.map((bot, index) => (
        <section key={`${index} ${bot.name}`} aria-label={bot.name} className={styles['bot']}>
          <header>
            <Avatar {...botAvatarLook(bot)} size={40} label="" />
            <div>
              <h3>{bot.name}</h3>
              <p>{bot.description}</p>
            </div>
          </header>
          {Object.keys(bot.permissions).length > 0 && (
            <p className={styles['rights']}>
              {permissionItems({ permissionOverrides: bot.permissions }, t).map(({ text, tone }) => <Chip key={text} tone={tone}>{text}</Chip>)}
            </p>
          )}
          {bot.skills.map(({ previewId, document, files }) => (
            <Disclosure key={previewId} title={`${t('skills.section.mine')} · ${document.name}`}>
              <SkillReading previewId={previewId} files={files} />
            </Disclosure>
          ))}
          <Disclosure title={t('workspace.personaNorms')}>
            <pre>{[bot.systemPrompt, bot.norms].filter(Boolean).join('\n\n')}</pre>
          </Disclosure>
        </section>
      ))}
      {groups.map(({ name, members, announcement }) => (
        <section key={name} aria-label={name} className={styles['bot']}>
          <h3>{name}</h3>
          <p>{members.join(' · ')}</p>
          {announcement && <p>{announcement}</p>}
        </section>
      ))}
      {leftOut > 0 && <p>{t('teams.leftOut', { count: leftOut })}</p>}
    </div>
  )
}
