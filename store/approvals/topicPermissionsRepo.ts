import * as z from 'zod'

import { datetime } from '#contract/common/time.ts'
import { DomainSchema } from '#contract/permissions/network.ts'

import { readFields } from '../base/readable.ts'
import { readText } from '../base/rows.ts'
import { readSetting, removeSetting, writeSetting } from '../settings/settingRows.ts'
import type { Store } from '../store.ts'

const TopicPermissionsSchema = z.strictObject({
  /** Since when Bots go ahead here without asking; null while they ask. */
  autoApprovedAt: datetime.nullable(),
  /** Public sites that they may read here. */
  sites: z.array(DomainSchema),
})
export type TopicPermissions = z.infer<typeof TopicPermissionsSchema>

const none: TopicPermissions = { autoApprovedAt: null, sites: [] }

/** Also what the removal of topics deletes by. */
export const TOPIC_PERMISSIONS_PREFIX = 'permissions:topic:'

/** What the person has allowed for one conversation, until it is deleted or they take it back. */
export class TopicPermissionsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  /** What holds for a group's topic holds in the threads under it. */
  get(topicId: string): TopicPermissions {
    const stored = readSetting(this.#store.database, this.#keyOf(topicId))
    if (stored === undefined) return none
    return readFields(TopicPermissionsSchema, { ...none, ...Object(readText(stored)) }, none, (field) => this.#store.passedOver(`${TOPIC_PERMISSIONS_PREFIX}${field}`))
  }

  setAutoApproval(topicId: string, isOn: boolean): TopicPermissions {
    return this.#set(topicId, ({ autoApprovedAt }) => ({ autoApprovedAt: isOn ? autoApprovedAt ?? new Date().toISOString() : null }))
  }

  allowSite(topicId: string, site: string): TopicPermissions {
    return this.#set(topicId, ({ sites }) => ({ sites: [...new Set([...sites, site])] }))
  }

  #keyOf(topicId: string): string {
    return TOPIC_PERMISSIONS_PREFIX + (this.#store.topics.get(topicId)?.threadOf ?? topicId)
  }

  #set(topicId: string, change: (current: TopicPermissions) => Partial<TopicPermissions>): TopicPermissions {
    const { database } = this.#store
    return database.transaction(() => {
      const current = this.get(topicId)
      const changed = TopicPermissionsSchema.parse({ ...current, ...change(current) })
      const key = this.#keyOf(topicId)
      if (changed.autoApprovedAt === null && changed.sites.length === 0) removeSetting(database, key)
      else writeSetting(database, key, JSON.stringify(changed))
      return changed
    })
  }
}
