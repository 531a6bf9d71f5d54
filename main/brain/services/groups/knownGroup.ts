import type { Group } from '#contract/groups/group.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import type { Brain } from '../../brain.ts'

/** The group that a page or an editor names. */
export function knownGroup({ store }: Pick<Brain, 'store'>, groupId: string): Group {
  const group = store.groups.get(groupId)
  if (!group) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_group')
  return group
}
