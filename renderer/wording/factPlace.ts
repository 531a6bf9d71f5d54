import type { Approval } from '#contract/approvals/approval.ts'

import { relativeTo } from './toolPaths.ts'

/** Where something lies, as a person knows it. */
export interface FactPlace {
  /** The way from the folder; empty for the folder itself. */
  path: string
  /** The folder's name; without one it is the Bot's own. */
  folder?: string
}

/** A path in a folder that the request names; what lies elsewhere has to be read in full. */
export function factPlace(path: string, { botId, grantScope }: Pick<Approval, 'botId' | 'grantScope'>): FactPlace | undefined {
  const own = `/bots/${botId}/home`
  const end = path.replaceAll('\\', '/').indexOf(own) + own.length
  const inHome = end >= own.length ? relativeTo(path, path.slice(0, end)) : undefined
  if (inHome !== undefined) return { path: inHome }
  const root = grantScope && 'root' in grantScope ? grantScope.root : undefined
  const folder = root && /[^/\\]+(?=[/\\]*$)/.exec(root)?.[0]
  const inRoot = root && folder ? relativeTo(path, root) : undefined
  return folder && inRoot !== undefined ? { path: inRoot, folder } : undefined
}
