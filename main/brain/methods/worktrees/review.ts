/*
 * Hands the review of one worktree root to the reviews service, cancellable by signal.
 */
import { services as reviewsOf } from '../../services/reviews/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => ({
  'worktrees.review': ({ target, rootId }, { signal }) => reviewsOf(brain).reviewWorktree(target, rootId, signal),
}))
