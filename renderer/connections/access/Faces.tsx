/*
 * Draws small pictures for those who can use a connection. A group is pictured by its known
 * members, and the row of faces spends its few places on Bots before groups. The names of all of
 * them go into the label, including those that are only counted.
 */
import type { Bot } from '#contract/bots/bot.ts'
import type { Group } from '#contract/groups/group.ts'

import { BotAvatar } from '../../kit/Avatar.tsx'
import { GroupAvatar } from '../../kit/GroupAvatar.tsx'
import { useTexts } from '../../kit/texts.ts'
import styles from './access.module.css'

const SHOWN = 3

/** A group by its members, as far as they are known. */
export function GroupFace({ group, bots, size }: { group: Group; bots: readonly Bot[]; size: number }) {
  // Takes a whole code point, so an emoji at the start isn't cut in half.
  const [initial] = group.name
  // Members that aren't among the given Bots drop out here. Fewer than two left means the letter
  // is shown instead.
  const members = group.members.flatMap(({ botId }) => bots.find(({ id }) => id === botId) ?? [])
  if (members.length < 2) return <span aria-hidden className={styles['letter']} style={{ width: size, height: size }}>{initial}</span>
  return <GroupAvatar size={size}>{members.map((bot) => <BotAvatar key={bot.id} bot={bot} label="" />)}</GroupAvatar>
}

/** Who can use a connection, at a glance. */
export function Faces({ bots, groups, allBots }: { bots: readonly Bot[]; groups: readonly Group[]; allBots: readonly Bot[] }) {
  const { t, language } = useTexts()
  const names = [...bots, ...groups].map(({ name }) => name)
  const label = t('connections.faces.label', { names: new Intl.ListFormat(language, { type: 'conjunction' }).format(names) })
  const shownBots = bots.slice(0, SHOWN)
  // Groups get the places that Bots leave: 2 Bots and 4 groups show 2 and 1, and the rest is 3.
  const shownGroups = groups.slice(0, SHOWN - shownBots.length)
  const rest = names.length - shownBots.length - shownGroups.length
  return (
    <span role="img" aria-label={label} title={label} className={styles['faces']}>
      {shownBots.map((bot) => <BotAvatar key={bot.id} bot={bot} size={24} label="" />)}
      {shownGroups.map((group) => <GroupFace key={group.id} group={group} bots={allBots} size={24} />)}
      {rest > 0 && <small>{t('connections.faces.more', { count: rest })}</small>}
    </span>
  )
}
