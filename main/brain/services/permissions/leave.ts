import { resolve } from 'node:path'

import { ExecError } from '#platform/base/execError.ts'
import { isInside } from '#platform/base/isInside.ts'
import { realTarget } from '#platform/base/realTarget.ts'

import { type Leave, noLeave, type Wants } from '../../tools/wants.ts'
import type { Places } from './places.ts'

/** Leave for what a call wants, as it is now. */
export async function leaveFor({ reads = [], writes = [] }: Wants, places: Places): Promise<Leave> {
  const { primary } = places.workplace
  const allowed = await Promise.all([...reads, ...writes].map((path) => realTarget(resolve(primary, path))))
  return {
    ...noLeave,
    async path(wanted) {
      const path = await realTarget(resolve(primary, wanted))
      const isAllowed = allowed.includes(path) || (allowed.some((folder) => isInside(folder, path)) && places.of(path, 'read') !== 'closed')
      if (!isAllowed) throw new ExecError('authorization_changed')
      return path
    },
  }
}
