/*
 * Checks over a pair of joined peers that a saved image model is matched by its canonical id.
 */
import { expect, test } from 'vitest'

import { ImageModelMethods } from '#contract/images/methods.ts'
import type { ImageModelInfo } from '#contract/images/model.ts'

import { selectedImageModel } from './selectedImageModel.ts'
import { connectedPeers } from './testPeers.ts'

test('a choice saved under a model’s former id still finds it, and no other model', async () => {
  const [peer, brain] = connectedPeers(ImageModelMethods, {})
  const model: ImageModelInfo = {
    provider: 'openrouter', id: 'bytedance-seed/seedream-5-0-pro', name: 'Seedream', modes: ['text-to-image'],
    output: ['image'], configured: true, source: 'official', recipient: 'example.org',
  }
  // The handler gives this model whatever is asked for, so refusing "another" is left to the
  // function under test.
  brain.handle('models.images', () => [model])
  const { signal } = new AbortController()
  const find = (id: string) => selectedImageModel(peer, { provider: 'openrouter', id }, signal)
  // The saved id has "5.0" where the catalogue has "5-0".
  await expect(find('bytedance-seed/seedream-5.0-pro')).resolves.toEqual(model)
  await expect(find('another')).resolves.toBeUndefined()
})
