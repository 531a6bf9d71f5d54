/*
 * Gives the diff, the lines or the picture of one file. A runId decides the source: with it the
 * kept turns answer, without it the repository is opened and the versions service reads from
 * there. Pictures from both sources go through the same last step, which turns bytes into an
 * answer.
 */
import type { ChangesTarget } from '#contract/changes/target.ts'

import { botOf } from '../../services/changes/botOf.ts'
import { openRepository } from '../../services/changes/checkout.ts'
import { services as changesOf } from '../../services/changes/index.ts'
import { services as checkpointsOf } from '../../services/checkpoints/index.ts'
import { pictureSide } from '../../services/checkpoints/pictureSide.ts'
import { defineMethods } from '../handlers.ts'

/** What became of one file, between the two versions that the scope names: those of a run are kept by the program, all others by Git. */
export const methods = defineMethods((brain) => {
  const { turns } = checkpointsOf(brain)
  const { versions } = changesOf(brain)
  // Called only where no runId is given, so the files of a run can be shown without opening a
  // repository.
  const open = (target: ChangesTarget) => openRepository(brain, target)
  return {
    'changes.diff': async ({ path, runId, commit, ...target }, { signal }) =>
      runId === undefined ? versions.diff(await open(target), { path, commit }, signal) : turns.diff(runId, path, signal),
    'changes.lines': async ({ path, from, count, runId, commit, ...target }, { signal }) =>
      runId === undefined ? versions.lines(await open(target), { path, commit }, { from, count }, signal) : turns.lines(runId, path, { from, count }, signal),
    'changes.image': async ({ path, side, runId, commit, ...target }, { signal }) => {
      // The Bot is the one that belongs to the run, not the one of the target.
      if (runId !== undefined) return pictureSide(brain, turns.botOf(runId), await turns.content(runId, path, side), signal)
      const version = await versions.read(await open(target), { path, commit }, side, signal)
      // A version that has a size but no bytes was too big to read. That differs from no version
      // at all, which goes on to pictureSide as undefined.
      if (version && !version.bytes) return { state: 'too_large', bytes: version.size }
      return pictureSide(brain, botOf(brain, target), version?.bytes, signal)
    },
  }
})
