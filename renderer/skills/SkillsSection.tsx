/*
 * Lists the skills of a Bot and leads to what can be done with them: open, switch, delete, write
 * or import. `openId` decides between two views, the page of one skill or the list with its menu
 * and dialogs. The question before deleting belongs to both, and a row or page just names the
 * skill it is about. Calls go over the connection, and the lists and texts shown come from the
 * hooks for skills and imports.
 */
import { useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { Skill } from '#contract/skills/skill.ts'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { ConfirmDelete } from '../common/ConfirmDelete.tsx'
import { useAction } from '../common/useAction.ts'
import { Button } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { ContextMenu, MenuItem } from '../kit/menu/ContextMenu.tsx'
import { SettingsEmpty } from '../kit/settings/SettingsEmpty.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { useT } from '../kit/texts.ts'
import { SkillEditor } from './editor/SkillEditor.tsx'
import { SkillImport } from './import/SkillImport.tsx'
import { useSkillImport } from './import/useSkillImport.ts'
import { SkillDetail } from './SkillDetail.tsx'
import { skillError } from './skillError.ts'
import { SkillRow } from './SkillRow.tsx'
import { useSkills } from './useSkills.ts'

export interface SkillsSectionProps {
  bot: Bot
  /** Shown from the start. */
  skillId?: string | undefined
  /** Writes to the Bot in the topic beside this; gives whether the message is on its way. */
  send?: ((text: string) => Promise<boolean>) | undefined
}

/** What a Bot has been taught: each way of working can be read, changed, switched off and tried. */
export function SkillsSection({ bot, skillId, send }: SkillsSectionProps) {
  const t = useT()
  const { peer } = useRpc()
  // `skills` is undefined until something was read, so the hint for an empty list and the note
  // under a filled one both wait for that.
  const { skills, failed, reload } = useSkills(bot.id)
  const { busy, error, run } = useAction()
  const importing = useSkillImport(bot.id)
  // The prop gives the first value only; a later change of it doesn't open another skill while
  // this stays mounted.
  const [openId, setOpenId] = useState(skillId)
  /** Has the focus again when the person comes back from it. */
  const [lastId, setLastId] = useState<string>()
  // The button that opened the menu. It tells that the menu is open and also where to place it.
  const [opener, setOpener] = useState<HTMLElement>()
  const [isWriting, setWriting] = useState(false)
  // The skill the question is about; setting it asks, and clearing it takes the question away.
  const [deleted, setDeleted] = useState<Skill>()
  // Without a connection, or for an archived Bot, skills can be read but not changed.
  const disabled = !peer || Boolean(bot.archivedAt)

  // The list is mounted again after this, and the row with `lastId` takes the focus as it appears.
  const back = (): void => {
    setLastId(openId)
    setOpenId(undefined)
  }
  const remove = async (): Promise<unknown> => {
    // `confirmed` is true since the person has agreed in the dialog by then. If the call fails,
    // the line below isn't reached: the page stays open and the error goes on to the dialog.
    const done = deleted && (await requirePeer(peer).call('skills.delete', { skillId: deleted.id, confirmed: true }))
    // Leaves the page of a skill that no longer exists. `lastId` isn't set, as there is no row to
    // come back to.
    setOpenId(undefined)
    return done
  }
  // Runs through `useAction`, so `busy` locks the switches of all rows until the call is over, and
  // a failure shows as a line under the list.
  const enable = (skill: Skill, enabled: boolean): Promise<unknown> =>
    run((signal) => requirePeer(peer).call('skills.setEnabled', { skillId: skill.id, enabled }, { signal }), skillError)
  // Made above the branch below, so deleting asks the same from the page and from the list.
  const question = deleted && (
    <ConfirmDelete
      title={t('skills.deleteTitle', { name: deleted.name })}
      note={t('skills.deleteConfirm', { bot: bot.name })}
      label={t('skills.delete')}
      remove={remove}
      describe={skillError}
      close={() => setDeleted(undefined)}
    />
  )
  // Comes after all hooks, as their number must not depend on the view. The key gives each skill a
  // page of its own, without the trial or editor of another.
  if (openId !== undefined) {
    return (
      <>
        <SkillDetail key={openId} bot={bot} skillId={openId} disabled={disabled} send={send} onDelete={setDeleted} back={back} />
        {question}
      </>
    )
  }

  // Wraps the work of a menu entry so that the menu closes first, before an editor or a choice of
  // files comes up. It isn't `importing.choose`, which some of the entries call inside it.
  const choose = (work: () => void) => (): void => {
    setOpener(undefined)
    work()
  }
  // Measured anew at each render while the menu is open; the menu goes 4 pixels below the button.
  const place = opener?.getBoundingClientRect()
  // A second click closes the menu. The button shows the import as loading just until there is a
  // preview; from then on the preview is on the screen.
  const add = (
    <Button
      variant="ghost"
      disabled={disabled}
      loading={importing.busy && !importing.preview}
      aria-haspopup="menu"
      aria-expanded={opener !== undefined}
      onClick={({ currentTarget }) => setOpener(opener ? undefined : currentTarget)}
    >
      <Icon name="plus" size={16} />
      {t('skills.add')}
    </Button>
  )
  // An import's error appears in the list only while there is no preview, which is handed the
  // whole `importing` for itself. The preview's id is its key, so a new one starts with fresh
  // state.
  return (
    <SettingsSection title={t('skills.section.mine')} action={add}>
      {skills?.length === 0 && <SettingsEmpty icon="puzzle" title={t('skills.empty')} body={t('skills.emptyHint', { bot: bot.name })} />}
      {skills?.map((skill) => (
        <SkillRow
          key={skill.id}
          skill={skill}
          disabled={disabled || busy}
          isLast={skill.id === lastId}
          open={() => setOpenId(skill.id)}
          remove={() => setDeleted(skill)}
          setEnabled={(enabled) => void enable(skill, enabled)}
        />
      ))}
      {skills !== undefined && skills.length > 0 && <SettingsLine>{t('skills.note')}</SettingsLine>}
      {failed && (
        <SettingsLine tone="danger" role="alert" action={<Button variant="ghost" onClick={reload}>{t('common.retry')}</Button>}>{t('skills.failed')}</SettingsLine>
      )}
      {error && <SettingsLine tone="danger" role="alert">{t(error)}</SettingsLine>}
      {importing.error && !importing.preview && <SettingsLine tone="danger" role="alert">{t(importing.error)}</SettingsLine>}
      {importing.renamed !== undefined && <SettingsLine tone="ok" role="status">{t('skills.import.renamed', { name: importing.renamed })}</SettingsLine>}
      {opener && place && (
        <ContextMenu label={t('skills.add')} opener={opener} x={place.left} y={place.bottom + 4} close={() => setOpener(undefined)}>
          <MenuItem icon="edit" onClick={choose(() => setWriting(true))}>{t('skills.write')}</MenuItem>
          <MenuItem icon="folder" onClick={choose(() => void importing.choose('folder'))}>{t('skills.importFolder')}</MenuItem>
          <MenuItem icon="file" onClick={choose(() => void importing.choose('file'))}>{t('skills.importFile')}</MenuItem>
        </ContextMenu>
      )}
      {isWriting && <SkillEditor bot={bot} close={() => setWriting(false)} />}
      {importing.preview && <SkillImport key={importing.preview.previewId} botName={bot.name} preview={importing.preview} importing={importing} />}
      {question}
    </SettingsSection>
  )
}
