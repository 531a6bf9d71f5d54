/*
 * Holds the whole state of the skill dialog: the form's fields, the optional markdown text that
 * stands in for them, the files beside them and which of all these is selected. Exactly one of the
 * two forms of the instructions is live at a time, and validation reads that one on every render.
 * Switching views carries the content across by rendering or parsing it. Saving validates, gathers
 * the file changes and sends everything in one create or update call, and the dialog closes only
 * if that succeeds.
 */
import { type FormEvent, useId, useRef, useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { SkillDocumentBase } from '#contract/skills/document.ts'
import { SKILL_FILE } from '#contract/skills/package.ts'
import { parseSkillMarkdown, renderSkillMarkdown, type SkillIssue, validateSkillFields } from '#contract/skills/skillMarkdown.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { Overlay } from '../../kit/dialog/Overlay.tsx'
import { TextArea } from '../../kit/TextArea.tsx'
import { useT } from '../../kit/texts.ts'
import { FilesBeside } from '../files/FilesBeside.tsx'
import { skillError } from '../skillError.ts'
import type { SkillContent } from '../useSkill.ts'
import { EditorFiles } from './EditorFiles.tsx'
import { FilePane } from './FilePane.tsx'
import styles from './SkillEditor.module.css'
import { SkillFields } from './SkillFields.tsx'
import { useSkillFiles } from './useSkillFiles.ts'

const EMPTY: SkillDocumentBase = { name: '', description: '', body: '', params: [] }

export interface SkillEditorProps {
  bot: Pick<Bot, 'id' | 'name'>
  /** Absent: a new one. */
  edited?: SkillContent
  close: () => void
}

/** Writes a skill or changes one, as a form or as the text of its file, with all that lies beside it. */
export function SkillEditor({ bot, edited, close }: SkillEditorProps) {
  const t = useT()
  const formId = useId()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  const files = useSkillFiles(bot.id, edited?.skill.id, edited?.files ?? [])
  // Kept as the object the form began with, so that a change shows as a different reference.
  // Typing a letter and deleting it again still counts as a change.
  const [first] = useState<SkillDocumentBase>(() => edited ? fieldsOf(edited.document) : EMPTY)
  const [fields, setFields] = useState<SkillDocumentBase>(first)
  /** The text of the file, while that is edited in place of the form. */
  const [source, setSource] = useState<string>()
  // SKILL_FILE stands for the instructions; another value is the path of a file beside them.
  const [selected, select] = useState<string>(SKILL_FILE)
  // Stays off until a save or a failed switch back to the form, so that a new skill doesn't open
  // full of complaints.
  const [showsIssues, showIssues] = useState(false)
  const [warned, warn] = useState(false)
  /** A change that may have arrived is asked for again by the same name. */
  const request = useRef({ content: '', id: '' })

  // Undefined source means the form is live. An empty text is still a source and gets parsed.
  const check = source === undefined ? validateSkillFields(fields) : parseSkillMarkdown(source)
  const issues = showsIssues && !check.success ? check.issues : []
  // Paths are matched exactly here, while an upload replaces files regardless of case. If notes.md
  // is selected and Notes.md takes its place, nothing is found and the instructions show instead.
  const file = files.files.find(({ path }) => path === selected)
  const locked = busy || files.uploading
  const isChanged = fields !== first || source !== undefined || files.changes() !== undefined

  const toggleSource = (): void => {
    // The switch concerns the instructions, so they have to be in view, also when a file was open.
    select(SKILL_FILE)
    if (source === undefined) return setSource(renderSkillMarkdown(fields))
    // An untouched text is dropped without parsing. A half-filled form can thus be looked at as
    // text and left again, though it wouldn't pass validation, and its fields keep their
    // reference.
    if (source !== renderSkillMarkdown(fields)) {
      // The text stays open with its issues listed, since the form can't be filled from something
      // that didn't parse.
      if (!check.success) return showIssues(true)
      setFields(check.document)
    }
    setSource(undefined)
  }
  const save = async (event: FormEvent): Promise<void> => {
    event.preventDefault()
    // Files still uploading are not in the list yet, so a save at this moment would leave them
    // out.
    if (locked) return
    showIssues(true)
    // Issues are displayed beside the instructions, which may be hidden behind an open file.
    if (!check.success) return select(SKILL_FILE)
    const { document } = check
    const changes = files.changes()
    const content = JSON.stringify([document, changes])
    // The id changes only with the content. Pressing save again after a lost answer repeats the
    // id, while one changed letter makes a new request.
    if (request.current.content !== content) request.current = { content, id: crypto.randomUUID() }
    // The files key is left out altogether when no file changed.
    const shared = { requestId: request.current.id, ...(changes && { files: changes }) }
    const saved = await run(
      () => (edited
        ? requirePeer(peer).call('skills.update', { ...shared, skillId: edited.skill.id, patch: document })
        : requirePeer(peer).call('skills.create', { ...shared, botId: bot.id, document })),
      skillError,
    )
    // After a failure the dialog stays open with everything typed, and the id above is still there
    // for another try.
    if (saved) close()
  }
  const problem = error ? t(error) : warned && isChanged ? t('skills.editor.unsaved') : undefined
  return (
    <Overlay
      title={edited ? edited.skill.name : t('skills.editor.new')}
      icon="puzzle"
      tone="blue"
      busy={busy}
      close={close}
      canClose={() => {
        // The note is switched on by an attempt to leave with changes. It also needs isChanged to
        // show, so it disappears by itself once nothing is left to lose.
        warn(isChanged)
        return !isChanged
      }}
      problem={problem}
      action={<Button type="submit" form={formId} loading={busy} disabled={!peer || files.uploading}>{t('common.save')}</Button>}
    >
      <form id={formId} noValidate className={styles['form']} onSubmit={(event) => void save(event)}>
        <FilesBeside files={<EditorFiles files={files} selected={selected} select={select} showsMain={source !== undefined || file !== undefined} canAdd={source !== undefined} disabled={locked} />}>
          {file ? (
            <FilePane key={`${file.path} ${JSON.stringify(file.origin)}`} file={file} files={files} botName={bot.name} disabled={locked} onRemoved={() => select(SKILL_FILE)} />
          ) : source !== undefined ? (
            <TextArea
              label={t('skills.editor.markdown')}
              rows={20}
              spellCheck={false}
              aria-invalid={issues.length > 0 || undefined}
              disabled={locked}
              className={styles['source']}
              value={source}
              onChange={({ target }) => setSource(target.value)}
            />
          ) : (
            <SkillFields fields={fields} botName={bot.name} issues={issues} disabled={locked} change={setFields} />
          )}
          {source !== undefined && issues.length > 0 && (
            <ul role="alert" className={styles['issues']}>{issues.map((issue) => <li key={issue}>{t(issueKey(issue))}</li>)}</ul>
          )}
          <Button variant="ghost" className={styles['toggle']} disabled={locked} onClick={toggleSource}>
            {t(source === undefined ? 'skills.editor.source' : 'skills.editor.form')}
          </Button>
        </FilesBeside>
      </form>
    </Overlay>
  )
}

/**
 * Picks just the four values the form edits, so anything else a stored document carries stays out
 * of the editor's state.
 */
const fieldsOf = ({ name, description, body, params }: SkillDocumentBase): SkillDocumentBase => ({ name, description, body, params })

/**
 * The issue's code is the last part of the key: params_invalid becomes
 * skills.editor.issue.params_invalid.
 */
const issueKey = (issue: SkillIssue): TextKey => `skills.editor.issue.${issue}`
