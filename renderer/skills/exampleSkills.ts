/*
 * Stands in for the skills side of the brain with a list held in memory. Each call to answerSkills
 * builds its own list and registers handlers on the given peer; those that change the list also
 * emit skills.changed, so that listeners can follow. Create and update calls are recorded for the
 * caller to inspect. The preview and import handlers all draw on the same fixed foreign skill.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { SkillDocument } from '#contract/skills/document.ts'
import { type EditableFile, SKILL_FILE, type SkillImportDetails } from '#contract/skills/package.ts'
import type { Skill } from '#contract/skills/skill.ts'
import { renderSkillMarkdown } from '#contract/skills/skillMarkdown.ts'

import type { BrainPeer } from '../base/rpc.ts'

/**
 * One fixed moment for all dates, so that what is shown doesn't vary from run to run.
 */
const time = '2026-03-04T08:15:00.000Z'
const report: SkillDocument = {
  name: 'Weekly report',
  description: 'When somebody asks how the week went in the garden',
  body: '1. Read the notes of the last seven days.\n2. Count the new blossoms and the sick leaves.\n3. Write half a page, the worst news first.\n\nUse template.md as it stands.',
  params: [{ name: 'reader', description: 'Who gets it', default: 'the head gardener' }],
  version: 3,
}
/**
 * Describes a plain text file that is no script, unless more says otherwise, as it is spread last.
 */
const file = (path: string, bytes: number, more: Partial<EditableFile> = {}): EditableFile => ({ path, bytes, script: false, text: true, ...more })

/** Keeps skills as the brain does, without a disk; for tests and the gallery. */
export function answerSkills(brain: BrainPeer, botId: string) {
  // Each call makes a new random id, so ids can't be written into a test beforehand.
  const skillOf = ({ name, description }: Pick<Skill, 'name' | 'description'>, source: Skill['source'], more: Partial<Skill> = {}): Skill =>
    ({ id: crypto.randomUUID(), botId, name, description, source, enabled: true, lastUsedAt: null, createdAt: time, updatedAt: time, ...more })
  // Reassigned by create, update and delete, so handlers must read the variable anew and not hold
  // on to an earlier list.
  let skills = [
    { skill: skillOf(report, 'taught', { lastUsedAt: time }), document: report, files: [file('template.md', 812), file('scripts/count.py', 2048, { script: true }), file('pictures/rose.png', 48_000, { text: false })] },
    ...[['Black spot and mildew, told apart by their leaves', 'imported'], ['Letters to suppliers', 'taught']].map(([name = '', source]) => {
      const document = { name, description: 'When it comes up', body: 'As usual.', params: [] }
      // The comparison narrows a plain string to one of the allowed sources. Of these two skills
      // the imported one is enabled and the taught one is not, so both states can be seen.
      return { skill: skillOf(document, source === 'imported' ? source : 'taught', { enabled: source === 'imported' }), document, files: [] as EditableFile[] }
    }),
  ]
  const calls: { method: string; params: unknown }[] = []
  // Called after the list has changed, so a listener that asks again at once gets the new state.
  const changed = (skillId: string, reason: 'created' | 'updated' | 'removed' | 'enabled' | 'disabled'): void => brain.emit('skills.changed', { botId, skillId, reason })
  // Never gives undefined: refuse throws, and its never type lets the compiler know.
  const find = (id: string) => skills.find(({ skill }) => skill.id === id) ?? refuse('skill_not_found')
  const add = (document: SkillDocument, source: Skill['source']): Skill => {
    // Names are compared exactly, including case. The check is made for created and imported
    // skills alike.
    if (skills.some(({ skill }) => skill.name === document.name)) refuse('skill_name_exists')
    const skill = skillOf(document, source)
    // The newest skill comes first in the list.
    skills = [{ skill, document, files: [] }, ...skills]
    changed(skill.id, 'created')
    return skill
  }
  brain.handle('skills.list', () => skills.map(({ skill }) => skill))
  brain.handle('skills.get', ({ skillId }) => find(skillId))
  // Null marks a picture as having no text, which the file pane shows as its note on binary
  // content.
  brain.handle('skills.readFile', ({ path }) => ({ path, text: path.endsWith('.png') ? null : `Text of ${path}` }))
  brain.handle('skills.create', (params) => {
    calls.push({ method: 'create', params })
    return add(params.document, 'taught')
  })
  brain.handle('skills.update', (params) => {
    // Recorded before the skill is looked up, so a call that is then refused is in the list too.
    calls.push({ method: 'update', params })
    const { skillId, patch } = params
    const known = find(skillId)
    // A shallow merge: parameters in the patch replace the whole former list, and values the patch
    // leaves out, such as the version, stay.
    const document = { ...known.document, ...patch }
    // Name and description are held twice, in the skill and in its document, and have to be kept
    // alike.
    const skill = { ...known.skill, name: document.name, description: document.description }
    skills = skills.map((each) => (each === known ? { ...known, skill, document } : each))
    changed(skillId, 'updated')
    return skill
  })
  brain.handle('skills.setEnabled', ({ skillId, enabled }) => {
    const known = find(skillId)
    // Changes the entry in place, whereas an update puts a new one into the list.
    known.skill = { ...known.skill, enabled }
    changed(skillId, enabled ? 'enabled' : 'disabled')
    return known.skill
  })
  brain.handle('skills.delete', ({ skillId }) => {
    // An unknown id is no failure here: nothing is removed, and the change is still announced.
    skills = skills.filter(({ skill }) => skill.id !== skillId)
    changed(skillId, 'removed')
    return { ok: true }
  })
  brain.handle('skills.preview', () => strangersSkill(botId))
  brain.handle('skills.previewFile', ({ path }) => ({ path, text: path === SKILL_FILE ? renderSkillMarkdown(strangersSkill(botId).document) : `Text of ${path}` }))
  brain.handle('skills.cancelPreview', () => ({ ok: true }))
  // The name is the same each time, so a second import is refused with skill_name_exists while the
  // first is still there.
  brain.handle('skills.import', () => add(strangersSkill(botId).document, 'imported'))
  // The id is taken when the handlers are set up and belongs to the weekly report. It doesn't
  // follow later changes of the list.
  return { calls, first: skills[0]?.skill.id ?? '' }
}

/**
 * An import preview with a script and a license to look at. Its totals are written by hand and
 * must follow the files: 912 + 35,000 + 640 gives the 36,552 bytes, in three files of which one is
 * a script.
 */
export function strangersSkill(botId: string): SkillImportDetails {
  const files = [file(SKILL_FILE, 912), file('LICENSE', 35_000), file('scripts/prune.sh', 640, { script: true })]
  return {
    previewId: botId,
    botId,
    document: {
      name: 'Pruning in autumn',
      description: 'Use when roses are to be cut back before the first frost',
      body: Array.from({ length: 12 }, (_, index) => `${index + 1}. Look at the shoot, then cut above a bud that points outwards.`).join('\n'),
      params: [],
      sourceFields: ['allowed-tools', 'model'],
    },
    source: 'folder',
    sourceName: 'pruning',
    files,
    totalBytes: 36_552,
    skipped: 4,
    expiresAt: '2999-01-01T00:00:00.000Z',
    summary: { fileCount: 3, totalBytes: 36_552, largestFolders: [], scriptCount: 1, licenses: [{ path: 'LICENSE', agpl: false, gpl: true }] },
  }
}

/**
 * Fails the way a refused call would, with the reason as the error's message.
 */
function refuse(reason: string): never {
  throw new RpcError(RpcErrorCodes.invalidParams, reason)
}
