/*
 * Maps four calls onto one Teams object for each brain, so the preview that a picked file leaves
 * behind is still there for import or cancel.
 */
import { defineMethods } from '../handlers.ts'
import { Teams } from './teams.ts'

export const methods = defineMethods((brain) => {
  const teams = new Teams(brain)
  return {
    'teams.export': async (target, { signal }) => ({ saved: await teams.export(target, signal) }),
    'teams.pickFile': (_params, { signal }) => teams.pick(signal),
    'teams.cancel': async ({ previewId }) => {
      await teams.cancel(previewId)
      return { ok: true }
    },
    'teams.import': ({ previewId }) => teams.import(previewId),
  }
})
