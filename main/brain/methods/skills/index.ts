/*
 * Passes calls about skills on to two services: one reads and changes the skills, the other holds
 * uploads and previews on their way in. Listing alone goes straight to the store. A file is read
 * from an upload if the call names one, otherwise from a skill. Previews are imported or cancelled
 * later by the id of the preview, or cancelled together by that of their batch.
 */
import { services as skillsOf } from '../../services/skills/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const { skills, imports } = skillsOf(brain)
  // Goes along with create and update, so that the skills service can reach uploads that the
  // import service holds. Taken off its object like this, it can't count on `this` being the
  // import service.
  const { uploadOf } = imports
  const ok = { ok: true } as const
  return {
    'skills.list': ({ botId, groupId, enabled, effective, builtin: _builtin, ...page }) => {
      // Lists exactly this owner's skills, unless the effective ones are asked for: then the store
      // decides which owner's collection is in force.
      const owner = { botId, groupId }
      return brain.store.skills.list(effective ? brain.store.skills.storeInForce(owner) : owner, enabled, page).map(({ skill }) => skill)
    },
    'skills.get': ({ includeResources = true, ...address }) => skills.read(address, includeResources),
    'skills.readFile': async ({ path, ...place }) => ({ path, text: await ('uploadId' in place ? imports.readUpload(place.uploadId, path) : skills.readFile(place, path)) }),
    'skills.pickFiles': ({ from, dropId }, { signal }) => imports.upload({ from, dropId }, signal),
    'skills.create': ({ requestId, botId, document, enabled, files }) => skills.create({ botId }, document, { requestId, enabled, files, uploadOf }),
    'skills.update': ({ requestId, patch, files, ...address }) => skills.update(address, patch, { requestId, files, uploadOf }),
    'skills.delete': async ({ confirmed: _confirmed, ...address }) => {
      // The confirmation was split off and isn't part of the address. Waiting here means that ok
      // is said only after the removal, and a failure reaches the caller.
      await skills.remove(address)
      return ok
    },
    'skills.setEnabled': ({ enabled, ...address }) => skills.setEnabled(address, enabled),
    'skills.preview': ({ botId, groupId, from = 'file', batchId }, { signal }) => imports.preview({ botId, groupId }, from, batchId, signal),
    'skills.previewFile': ({ previewId, path }) => imports.previewFile(previewId, path),
    'skills.cancelPreview': async ({ previewId }) => {
      await imports.cancel(previewId)
      return ok
    },
    'skills.cancelPreviewBatch': async ({ batchId }) => {
      // Ends all that was previewed under one batch id, where cancelPreview takes a single
      // preview.
      await imports.cancelBatch(batchId)
      return ok
    },
    'skills.import': ({ previewId }) => imports.import(previewId),
  }
})
