/*
 * Tests the schemas of image requests, custom models and workspace deliveries, and the reading of
 * workflows, by parsing small literals. Most cases look only at success; where the reason matters,
 * the message of the first issue is compared.
 */
import { describe, expect, it } from 'vitest'

import { COMFY_WORKFLOW_LIMIT, parseComfyWorkflow } from './comfyWorkflow.ts'
import { ImageWorkspaceDeliverySchema } from './delivery.ts'
import { ImageGenerationOptionsSchema } from './generation.ts'
import { CustomImageModelSchema } from './model.ts'

const prompts = (count: number) => Array.from({ length: count }, () => 'a cat')
const model = (id: string, provider = 'openrouter') => ({ provider, id })
/**
 * Two spellings that canonicalImageModelId brings to one id under the default provider, so they
 * count as duplicates though the strings differ.
 */
const renamed = [model('bytedance-seed/seedream-5.0-pro'), model('bytedance-seed/seedream-5-0-pro')]

describe('a request for images', () => {
  // Ten prompts and a count of ten sit right on the limit. In the last row one id under two
  // providers counts as two models.
  it.each([
    { kind: 'batch', prompts: prompts(10) },
    { kind: 'batch', prompt: 'a cat', count: 10, ratio: '16:9', size: '1024x1024' },
    { kind: 'compare', prompt: 'a cat', models: [model('a'), model('a', 'openai')] },
  ])('is accepted: %j', (options) => {
    expect(ImageGenerationOptionsSchema.safeParse(options).success).toBe(true)
  })

  it.each([
    ['Provide prompts or both prompt and count', { kind: 'batch', prompt: 'a cat' }],
    ['Provide prompts or both prompt and count', { kind: 'batch', prompts: prompts(1), count: 2 }],
    ['Choose distinct image models', { kind: 'compare', prompt: 'a cat', models: renamed }],
  ])('is refused with "%s": %j', (message, options) => {
    expect(ImageGenerationOptionsSchema.safeParse(options).error?.issues[0]?.message).toBe(message)
  })

  // Each row breaks one bound: eleven prompts where ten may be, a side of zero, a leading zero,
  // and one model where two are needed.
  it.each([
    { kind: 'batch', prompts: prompts(11) },
    { kind: 'batch', prompts: prompts(1), ratio: '0:1' },
    { kind: 'batch', prompts: prompts(1), size: '01024x1024' },
    { kind: 'compare', prompt: 'a cat', models: [model('a')] },
  ])('is refused: %j', (options) => {
    expect(ImageGenerationOptionsSchema.safeParse(options).success).toBe(false)
  })
})

it('reads workflows of nodes within their limit', () => {
  const node = { class_type: 'Load', inputs: { image: '{{image}}' }, _meta: { title: 'a' } }
  expect(parseComfyWorkflow(JSON.stringify({ '1': node }))).toEqual({ '1': node })
  // An empty object, text that isn't JSON, an array, a key with a blank in it and a node without
  // class_type give undefined instead of throwing.
  for (const text of ['{}', 'no', '[]', JSON.stringify({ 'a b': node }), JSON.stringify({ '1': { inputs: {} } })]) {
    expect(parseComfyWorkflow(text), text).toBeUndefined()
  }
  // Builds a text whose length is exactly COMFY_WORKFLOW_LIMIT: `short` already counts the filler
  // and all the JSON around it, and each added letter makes the text one longer.
  const padded = (filler: string) => {
    const short = JSON.stringify({ '1': { ...node, note: filler } })
    return JSON.stringify({ '1': { ...node, note: filler + 'a'.repeat(COMFY_WORKFLOW_LIMIT - short.length) } })
  }
  expect(parseComfyWorkflow(padded(''))).toBeDefined()
  // An é is one unit of a string's length but two bytes in UTF-8. This text is as long as the one
  // accepted above and is still refused, so length alone doesn't decide.
  expect(parseComfyWorkflow(padded('é'))).toBeUndefined()
})

it('knows the sizes of image models', () => {
  const fits = (size: string) => CustomImageModelSchema.safeParse({ id: 'a', modes: ['text-to-image'], size }).success
  // 5K lies above the highest step, 2k has a small letter, and 8x8 and 900x9 have a side of one
  // digit where at least two are needed.
  expect(['1.5K', '4K', '64x64', '5K', '2k', '8x8', '900x9'].map(fits)).toEqual([true, true, true, false, false, false, false])
  expect(CustomImageModelSchema.safeParse({ id: 'a', modes: ['text-to-image', 'text-to-image'] }).success).toBe(false)
})

it('tells a saved path of saved images only', () => {
  // Holds the other required fields, so that only status and savedPath decide the outcome.
  const image = { attachmentId: crypto.randomUUID(), fileName: 'a.png' }
  const message = (delivery: object) => ImageWorkspaceDeliverySchema.safeParse({ ...image, ...delivery }).error?.issues[0]?.message
  expect(message({ status: 'saved', savedPath: '/a.png' })).toBeUndefined()
  expect(message({ status: 'saved' })).toBe('Only a verified save has a saved path')
  expect(message({ status: 'failed', savedPath: '/a.png' })).toBe('Only a verified save has a saved path')
})
