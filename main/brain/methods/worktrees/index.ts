/*
 * Passes worktree calls to the services and cuts the two lists into pages. In both, nextBefore is
 * the id of the last item given, to be sent back as before, or null at the end.
 */
import { services as worktreesOf } from '../../services/worktrees/index.ts'
import { listWorktrees, viewWorktrees } from '../../services/worktrees/views.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const worktrees = worktreesOf(brain)
  return {
    'worktrees.views': async ({ target, before, limit }, { signal }) => {
      const views = await viewWorktrees(brain, target, signal)
      // Starts after the named root: if it is at index 1, the page begins at 2. An unknown id
      // gives -1 + 1 = 0 and so the first page.
      const start = before === undefined ? 0 : views.findIndex(({ rootId }) => rootId === before) + 1
      const items = views.slice(start, start + limit)
      return { items, nextBefore: start + limit < views.length ? items.at(-1)?.rootId ?? null : null }
    },
    'worktrees.list': async ({ target, before, limit }) => {
      const items = await listWorktrees(brain, target, limit, before)
      // More rows than limit mean that another page follows: with limit 20 and 21 rows, 20 are
      // given and the 20th's id leads on.
      return { items: items.slice(0, limit), nextBefore: items.length > limit ? items[limit - 1]?.id ?? null : null }
    },
    'worktrees.allocate': ({ target }) => worktrees.allocate(target),
    'worktrees.create': ({ target, ...request }) => worktrees.create(target, request),
    'worktrees.integrate': ({ target, id, ...request }) => worktrees.integrate(target, id, request),
    'worktrees.bind': async ({ target, id, expectedVersion }) => {
      await worktrees.bind(target, id, expectedVersion)
      return { ok: true }
    },
    'worktrees.recover': ({ target, id }) => worktrees.recover(target, id),
    'worktrees.remove': ({ target, id, ...request }) => worktrees.remove(target, id, request),
  }
})
