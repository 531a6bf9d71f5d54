import { DigestSchema } from '#contract/common/digest.ts'

import { readSetting, writeSetting } from '../settings/settingRows.ts'
import type { Store } from '../store.ts'

/** What the notes of each project said when a run last saw them. */
export class ProjectNotesRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  /** Whether the notes have changed since they were last observed. */
  observe(identityDigest: string, contentDigest: string): boolean {
    const key = `project-notes:${DigestSchema.parse(identityDigest)}`
    const content = DigestSchema.parse(contentDigest)
    const known = readSetting(this.#store.database, key)
    if (known === content) return false
    writeSetting(this.#store.database, key, content)
    return known !== undefined
  }
}
