/*
 * Lets a person compose a Bot's figure from a colour, a shape and eyes, or upload a picture
 * instead. Both ways end in the same save function, and the picture wins over the figure while
 * there is one.
 */
import type { Bot } from '#contract/bots/bot.ts'

import { AvatarUpload } from '../common/AvatarUpload.tsx'
import { Avatar, type AvatarLook, botAvatarLook } from '../kit/Avatar.tsx'
import { avatarEyes, avatarShapes } from '../kit/avatarPaths.ts'
import { useT } from '../kit/texts.ts'
import { avatarColors } from '../kit/tones.ts'
import styles from './AvatarPicker.module.css'
import type { SaveBot } from './useBotEditor.ts'

/** The figure that stands for a Bot, or a picture in its place. */
export function AvatarPicker({ bot, save }: { bot: Bot; save: SaveBot }) {
  const t = useT()
  const look = botAvatarLook(bot)
  // Each option holds just one trait; the other two come from the present look when it is drawn.
  const groups = [
    { title: t('workspace.color'), options: avatarColors.map((color): Partial<AvatarLook> => ({ color })) },
    { title: t('workspace.shape'), options: avatarShapes.map((shape): Partial<AvatarLook> => ({ shape })) },
    { title: t('workspace.eyes'), options: avatarEyes.map((eyes): Partial<AvatarLook> => ({ eyes })) },
  ]
  // Clearing the picture in the same patch makes the chosen figure show at once.
  const choose = ({ shape, color, eyes }: AvatarLook): void =>
    void save({ avatarShape: shape, avatarColor: color, avatarEyes: eyes, avatarImage: null })
  return (
    <section aria-label={t('workspace.avatar')} className={styles['picker']}>
      {groups.map(({ title, options }) => (
        <div key={title} role="group" aria-label={title} className={styles['group']}>
          {options.map((option, index) => {
            const next = { ...look, ...option }
            // For a blue look, the blue option changes nothing and is pressed, while a green one
            // differs in colour and is not. With a picture set none is pressed, so even the
            // present figure can be clicked to return to it.
            const isChosen = !bot.avatarImage && next.shape === look.shape && next.color === look.color && next.eyes === look.eyes
            return (
              <button
                key={index}
                type="button"
                aria-label={`${title} ${index + 1}`}
                aria-pressed={isChosen}
                className={styles['option']}
                onClick={() => !isChosen && choose(next)}
              >
                <Avatar {...next} size={28} label="" />
              </button>
            )
          })}
        </div>
      ))}
      <AvatarUpload
        image={bot.avatarImage}
        save={async (avatarImage) => {
          // A failed save resolves to a problem instead of rejecting, so it is turned into an
          // error for the upload to notice.
          if (await save({ avatarImage })) throw new Error('avatar_not_saved')
        }}
      />
    </section>
  )
}
