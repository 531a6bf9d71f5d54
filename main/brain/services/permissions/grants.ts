/*
 * Translates between acts and lasting permissions, in both directions. `lastingScope` turns an act
 * into the scope that "always" would store, and `covers` later tells whether a stored scope fits a
 * new act. The two have to agree: a scope that is made here but not matched there would make the
 * person answer again.
 */
import { homedir } from 'node:os'
import { dirname } from 'node:path'

import type { GrantScope } from '#contract/approvals/grant.ts'
import { isInside } from '#platform/base/isInside.ts'

import type { Act } from './act.types.ts'
import { siteName } from './sites.ts'

/** Whether a lasting permission is for this act: for just what it says, and nothing like it. */
export function covers(scope: GrantScope, act: Act): boolean {
  // A scope bound to another target than this computer fits nothing here. `send_target` is left
  // out since its `target` is the recipient, which is compared by digest below.
  if ('target' in scope && scope.kind !== 'send_target' && scope.target !== undefined && scope.target !== 'local') return false
  switch (scope.kind) {
    case 'folder':
      return act.kind === 'read' && isInside(scope.path, act.path)
    case 'workplace':
      return act.kind === 'write' && act.root === scope.root
    case 'programs':
      // Each program has to be named: a permission for `npm` doesn't cover `npm test && make`.
      return act.kind === 'command' && act.root === scope.root && act.analysis.programs.every((program) => scope.programs.includes(program))
    case 'secret':
      return act.kind === 'secret' && act.name === scope.name
    case 'web_read':
      return act.kind === 'site' && act.isPublic && act.onlyReads
    case 'domain':
      return act.kind === 'site' && act.isPublic && siteName(act.host) === siteName(scope.domain)
    case 'paid_image':
      return act.kind === 'paidModel' && act.provider === scope.provider && act.model === scope.model
    case 'connector':
      return act.kind === 'connection' && act.connectorId === scope.connectorId
    case 'connector_tool':
      // The digest ties the permission to the tool as it was defined then; once the definition
      // changes, the person is asked again.
      return act.kind === 'connection' && act.connectorId === scope.connectorId && act.tool === scope.tool && act.definitionDigest === scope.definitionDigest
    case 'send_target':
      return (
        act.kind === 'send' && act.identity === 'bot' && act.connectorId === scope.connectorId && act.tool === scope.tool &&
        act.definitionDigest === scope.definitionDigest && act.targetDigest === scope.targetDigest
      )
    default:
      // Sign-ins, forms and apps have checks of their own.
      return false
  }
}

/** What "always" would allow for good, if it would be little enough to say it in a line. */
export function lastingScope(act: Act): GrantScope | undefined {
  switch (act.kind) {
    case 'read': {
      // Without a workplace the parent folder is taken: `/etc/hosts` gives `/etc`. A folder that
      // contains the home, such as `/`, gives no scope.
      const path = act.root ?? dirname(act.path)
      // Nobody means the whole home or disk who allows one file in it.
      return isInside(path, homedir()) ? undefined : { kind: 'folder', path }
    }
    case 'write':
      return act.root === undefined ? undefined : { kind: 'workplace', root: act.root }
    case 'command': {
      const { analysis: { programs }, root } = act
      // Sorted in a copy, so that the analysis stays as it is and the same programs give the same
      // scope in whatever order they ran.
      return root === undefined || programs.length === 0 ? undefined : { kind: 'programs', programs: [...programs].sort(), root }
    }
    case 'site':
      // Reading is allowed for public sites as a whole, anything else just for this one.
      return act.onlyReads ? { kind: 'web_read' } : { kind: 'domain', domain: siteName(act.host) }
    case 'paidModel':
      return { kind: 'paid_image', provider: act.provider, model: act.model }
    case 'connection':
      return { kind: 'connector', connectorId: act.connectorId }
    case 'send': {
      const { connectorId, tool, target, definitionDigest, targetDigest } = act
      return { kind: 'send_target', connectorId, tool, target, definitionDigest, targetDigest }
    }
    default:
      return undefined
  }
}
