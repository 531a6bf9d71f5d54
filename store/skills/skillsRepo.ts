import { randomUUID } from 'node:crypto'

import type { Page } from '#contract/common/page.ts'
import { type Skill, SkillSchema } from '#contract/skills/skill.ts'

import { readPage } from '../base/page.ts'
import { columns, insertRow, now, type Row, updateRow } from '../base/rows.ts'
import type { Store } from '../store.ts'

export interface StoredSkill {
  readonly skill: Skill
  /** The group that keeps it for its Bot. */
  readonly groupId: string | undefined
  /** The name of the folder that holds its files. */
  readonly folder: string
}

/** Whose skills: a Bot's own, or those that a group keeps for it. */
export interface SkillOwner {
  readonly botId: string
  readonly groupId?: string | undefined
}

type Content = Pick<Skill, 'name' | 'description'> & Pick<StoredSkill, 'folder'>

const fields = columns('id', 'botId', 'groupId', 'name', 'description', 'source', 'enabled', 'package', 'lastUsedAt', 'createdAt', 'updatedAt')

export class SkillsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(id: string): StoredSkill | undefined {
    return this.#read(this.#database.all<Row>(`SELECT ${fields} FROM skills WHERE id = ?`, id))[0]
  }

  /** Newest first. */
  list({ botId, groupId }: SkillOwner, enabled: boolean | undefined, page: Page): StoredSkill[] {
    return this.#read(readPage<Row>(this.#database, {
      table: 'skills',
      columns: fields,
      timeColumn: 'created_at',
      page,
      filters: [['bot_id', botId], ['group_id', groupId ?? null], ...(enabled === undefined ? [] : [['enabled', enabled ? 1 : 0] as const])],
      cursorFilters: [['bot_id', botId]],
    }))
  }

  /** Where the skills lie that the Bot uses: the group's for it, if there are any, and else its own. */
  storeInForce({ botId, groupId }: SkillOwner): SkillOwner {
    const hasOwn = groupId !== undefined && this.#database.get('SELECT 1 FROM skills WHERE bot_id = ? AND group_id = ?', botId, groupId)
    return hasOwn ? { botId, groupId } : { botId }
  }

  /** The same name counts as taken however it is written. */
  isNameTaken({ botId, groupId }: SkillOwner, name: string, exceptId = ''): boolean {
    const wanted = name.toLowerCase()
    return this.#database
      .all<{ name: string }>('SELECT name FROM skills WHERE bot_id = ? AND group_id IS ? AND id <> ?', botId, groupId ?? null, exceptId)
      .some((skill) => skill.name.toLowerCase() === wanted)
  }

  create({ botId, groupId, folder, ...skill }: SkillOwner & Content & Pick<Skill, 'source' | 'enabled'>, requestId?: string): StoredSkill {
    const at = now()
    const id = randomUUID()
    return this.#change(id, requestId, () => {
      insertRow(this.#database, 'skills', { id, botId, groupId, ...skill, package: folder, createdAt: at, updatedAt: at })
    })
  }

  update(id: string, { name, description, folder }: Content, requestId: string): StoredSkill {
    return this.#change(id, requestId, () => {
      updateRow(this.#database, 'skills', id, { name, description, package: folder, updatedAt: now() })
    })
  }

  /** What a request has made, if it was made before. */
  madeBy(requestId: string): StoredSkill | undefined {
    const known = this.#database.get<{ id: string }>('SELECT skill_id AS id FROM skill_requests WHERE request_id = ?', requestId)
    return known && this.get(known.id)
  }

  setEnabled(id: string, enabled: boolean): void {
    updateRow(this.#database, 'skills', id, { enabled, updatedAt: now() })
  }

  setUsed(id: string): void {
    updateRow(this.#database, 'skills', id, { lastUsedAt: now() })
  }

  remove(id: string): void {
    this.#database.run('DELETE FROM skills WHERE id = ?', id)
  }

  /** The skill whose files lie in this folder of the Bot's. */
  inFolder(botId: string, name: string): StoredSkill | undefined {
    return this.#read(this.#database.all<Row>(`SELECT ${fields} FROM skills WHERE package = ? AND bot_id = ?`, name, botId))[0]
  }

  /** Also of a skill that only a newer version can read. */
  hasFolder(name: string): boolean {
    return this.#database.get('SELECT 1 FROM skills WHERE package = ?', name) !== undefined
  }

  #change(id: string, requestId: string | undefined, write: () => void): StoredSkill {
    return this.#database.transaction(() => {
      write()
      if (requestId !== undefined) insertRow(this.#database, 'skill_requests', { requestId, skillId: id })
      const skill = this.get(id)
      if (!skill) throw new Error('The skill is gone')
      return skill
    })
  }

  get #database() {
    return this.#store.database
  }

  #read(rows: readonly Row[]): StoredSkill[] {
    return rows.flatMap(({ package: folder, groupId, ...row }) => {
      const { data } = SkillSchema.safeParse({ ...row, enabled: row.enabled === 1 })
      if (!data || typeof folder !== 'string') {
        this.#store.passedOver('skills')
        return []
      }
      return [{ skill: data, folder, groupId: typeof groupId === 'string' ? groupId : undefined }]
    })
  }
}
