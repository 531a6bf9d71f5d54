/*
 * Draws the slash commands as a listbox grouped by kind, with a remark below it on loading,
 * failure, an empty result or further pages. Everything shown comes from the `CommandMenuState`
 * passed in, and choosing, reloading and reading more go back through its functions. The focus
 * stays in the text field, so the highlighted option is marked by `active` and not by DOM focus.
 */
import type { TextKey } from '#contract/text/dictionary.ts'
import { skillLabels } from '#contract/skills/skill.ts'

import { Button } from '../../kit/Button.tsx'
import type { IconName } from '../../kit/Icon.tsx'
import { IconTile, type TileTone } from '../../kit/IconTile.tsx'
import { useTexts } from '../../kit/texts.ts'
import styles from './CommandMenu.module.css'
import { type Command, COMMAND_KINDS, tokenOf } from './commands.ts'
import { type CommandMenuState, optionId } from './useCommandMenu.ts'

const sections: Readonly<Record<Command['kind'], { heading: TextKey; icon: IconName; tone: TileTone }>> = {
  skill: { heading: 'skillCommands.skills', icon: 'puzzle', tone: 'violet' },
  app: { heading: 'skillCommands.apps', icon: 'box', tone: 'blue' },
  mcp: { heading: 'skillCommands.mcp', icon: 'plug', tone: 'violet' },
}

/** Above the field: what can be written after the slash. `showsOwners` tells the Bots of a group apart. */
export function CommandMenu({ id, menu, showsOwners }: { id: string; menu: CommandMenuState; showsOwners: boolean }) {
  const { language, t } = useTexts()
  const { list, commands, active, choose } = menu
  const option = (command: Command) => {
    // The index counts through the whole of `commands`, not within a section, because `active`
    // does the same. With two skills followed by one app, the app has index 2 although it comes
    // first under its heading. Sections follow COMMAND_KINDS, so `commands` has to be in that
    // order for the highlight to move as the eye does.
    const index = commands.indexOf(command)
    // Skills have labels that depend on the language; a connection has just its name, so its token
    // after a slash stands in for a description.
    const { name, description } = command.kind === 'skill' ? skillLabels(command.skill, language) : { name: command.connection.name, description: `/${tokenOf(command)}` }
    return (
      <div
        key={index}
        id={optionId(id, index)}
        role="option"
        tabIndex={-1}
        aria-selected={index === active}
        className={styles['option']}
        // The field keeps the focus.
        onMouseDown={(event) => event.preventDefault()}
        onClick={() => choose(command)}
      >
        <IconTile icon={sections[command.kind].icon} tone={sections[command.kind].tone} />
        <span className={styles['text']}>
          <strong>{showsOwners ? `${name} · ${command.owner.name}` : name}</strong>
          <span title={description}>{description}</span>
        </span>
      </div>
    )
  }
  return (
    <div className={styles['menu']}>
      <div id={id} role="listbox" aria-label={t('skillCommands.title')} className={styles['list']}>
        {COMMAND_KINDS.map((kind) => {
          // A kind without members yields `false`, which React renders as nothing, so no empty
          // heading is left.
          const members = commands.filter((command) => command.kind === kind)
          return members.length > 0 && (
            <div key={kind} role="group" aria-label={t(sections[kind].heading)}>
              <p aria-hidden className={styles['heading']}>{t(sections[kind].heading)}</p>
              {members.map(option)}
            </div>
          )
        })}
      </div>
      <Remark menu={menu} isEmpty={list.commands.length === 0} />
    </div>
  )
}

/** What there is to say about the list below it. */
function Remark({ menu: { list, loading, commands, query, canReadMore, readMore, reload }, isEmpty }: { menu: CommandMenuState; isEmpty: boolean }) {
  const { t } = useTexts()
  if (loading) return <p role="status" className={styles['remark']}>{t('common.loading')}</p>
  // A failure takes the place of the remarks below, but the options already drawn above stay
  // usable.
  if (list.failed) {
    return (
      <div className={styles['remark']}>
        <p role="alert">{t('skillCommands.failed')}</p>
        <Button variant="ghost" onClick={reload}>{t('common.retry')}</Button>
      </div>
    )
  }
  // `isEmpty` looks at the unfiltered list. If three commands exist and the query `x` fits none,
  // the text names the query; if none exist, the same query gets the hint instead. The part on
  // further pages is independent, so it can appear under an empty result too.
  return (
    <>
      {commands.length === 0 && (
        <p role="status" className={styles['remark']}>
          {query && !isEmpty ? t('skillCommands.noMatch', { query }) : `${t('skillCommands.none')} ${t('skillCommands.noneHint')}`}
        </p>
      )}
      {list.hasMore && (
        <div className={styles['remark']}>
          {canReadMore ? <Button variant="ghost" onMouseDown={(event) => event.preventDefault()} onClick={readMore}>{t('skillCommands.more')}</Button> : t('skillCommands.limit')}
        </div>
      )}
    </>
  )
}
