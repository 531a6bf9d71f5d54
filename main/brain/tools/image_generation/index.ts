/*
 * Has an image model draw a picture and attaches the result to the reply. The permission step
 * names the paid model first; the tool then chooses it again from the same input, records the
 * start, generates, attaches what it recognises as images and records the end with reason and
 * duration. Failures reach the model as worded reasons.
 */
import * as z from 'zod'

import { maxLength } from '#contract/common/maxLength.ts'
import { modelFailure } from '#platform/models/failure.ts'
import { imageType } from '#platform/files/imageType.ts'

import { addToReply } from '../../engine/attachments.ts'
import { services as imagesOf } from '../../services/images/index.ts'
import { images as words } from '../../words/images.ts'
import { defineTool } from '../tool.ts'

/**
 * 300,000 ms, or five minutes, for one generation.
 */
const MAX_MS = 300_000

export const tools = {
  image_generation: defineTool({
    group: 'images',
    exposure: 'deferred',
    description: 'Have a model draw one picture from a description, and put it into your reply. It costs money, so only do it when the person wants a picture. Name a model only when the person does.',
    schema: z.strictObject({
      prompt: z.string().trim().min(1).check(maxLength(16_000)).describe('All that the picture shows, and in which style'),
      size: z.string().regex(/^[1-9]\d{2,3}x[1-9]\d{2,3}$/).optional().describe('Such as 1024x1024; models know only a few'),
      model: z.strictObject({ provider: z.string().min(1), id: z.string().min(1) }).optional(),
    }),
    policy: {
      category: 'web',
      operation: 'generate',
      // Uses the same choice as the tool body, so the model that the person is asked about is the
      // one that is paid.
      wants: ({ model }, brain) => ({ paidModel: imagesOf(brain).choose(model) }),
    },
    attributes: { readOnly: false },
  }, (brain, run) => async ({ prompt, size, model: wanted }, { id: toolCallId, signal }) => {
    const images = imagesOf(brain)
    const model = images.choose(wanted)
    // Returned and not thrown, because the result has to carry the action that opens the model
    // settings.
    if (!model) return { content: [{ type: 'text', text: words.noModel }], isError: true, details: { settingsAction: { kind: 'open_settings', page: 'models' } } }
    const { bot, topicId: conversationId } = run.request
    const startedAt = performance.now()
    // Both audit entries share the ids of run, call and model; the given detail is spread last and
    // adds to them.
    const record = (kind: 'image.started' | 'image.finished', detail: object): void =>
      void brain.store.audit.append({
        botId: bot.id, runId: run.id, kind,
        detail: { conversationId, toolCallId, toolName: 'image_generation', providerId: model.provider, modelId: model.id, imageMode: 'text-to-image', ...detail },
      })
    const finish = (reasonCode: string, imageCount = 0): void => record('image.finished', { reasonCode, imageCount, durationMs: Math.round(performance.now() - startedAt) })
    record('image.started', {})
    let made: Buffer[]
    try {
      // Ends at whichever comes first, the run's own abort or the time limit.
      made = await images.generate(model, { prompt, size }, AbortSignal.any([signal, AbortSignal.timeout(MAX_MS)]))
    } catch (error) {
      const isLate = error instanceof Error && error.name === 'TimeoutError'
      // The run's signal is asked first, so an abort by the run is never reported as a timeout or
      // a provider failure.
      const reason = signal.aborted ? 'aborted' : isLate ? 'timeout' : modelFailure(error).reason
      finish(reason)
      // Comes after the audit entry, so a stopped run is still recorded; it then throws the abort
      // itself and not a worded failure.
      signal.throwIfAborted()
      throw new Error(words.failed(reason), { cause: error })
    }
    const names: string[] = []
    for (const [index, bytes] of made.entries()) {
      // The type comes from the bytes: image/png gives png. Bytes of no known type give undefined
      // and are skipped, and numbering follows the original position, so a bad first of two leaves
      // only image-2.
      const extension = imageType(bytes)?.split('/')[1]
      if (extension) names.push((await addToReply(brain, run, { name: `image-${index + 1}.${extension}`, bytes })).name)
    }
    // Recorded before the throw below, so an answer without a usable picture is also logged, as
    // provider_error with a count of 0.
    finish(names.length > 0 ? 'done' : 'provider_error', names.length)
    if (names.length === 0) throw new Error(words.failed('provider_error'))
    return words.made(names, model.id)
  }),
}
