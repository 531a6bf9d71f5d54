/*
 * Checks how models are presented: the shortened name, the thinking level that is settled on, and
 * the grouped options of a model picker. The first two are plain functions run over tables, while
 * the options come from a hook rendered inside the gallery's settings.
 */
import { afterEach, expect, test } from 'vitest'
import { renderHook } from 'vitest-browser-react'

import type { ModelInfo } from '#contract/providers/model.ts'

import { GallerySettings } from '../gallery/GallerySettings.tsx'
import { modelDisplayName } from './modelDisplayName.ts'
import { normalizedThinking } from './thinkingLevel.ts'
import { useModelOptions } from './useModelOptions.ts'

// The last test stores an appearance, which must not reach a test that runs after it.
afterEach(() => localStorage.clear())

// A vendor goes only if the model repeats it as a whole word: "Qwen3" goes on with "3" after
// "Qwen", so that name stays whole, as does one with nothing before the colon.
test.each([
  ['Qwen: Qwen 3 Max', 'Qwen 3 Max'],
  ['DeepSeek: deepseek-chat', 'deepseek-chat'],
  ['Meta: Llama 4', 'Meta: Llama 4'],
  ['Qwen: Qwen3', 'Qwen: Qwen3'],
  [': Qwen', ': Qwen'],
])('"%s" is shown as "%s"', (name, shown) => {
  expect(modelDisplayName(name)).toBe(shown)
})

// A null preference counts as medium. Between low and high, which are equally near, low wins
// although the model lists high first.
test.each([
  [{ reasoning: false }, 'high', 'off'],
  [{ reasoning: true }, null, 'medium'],
  [{ reasoning: true, thinkingLevels: ['high', 'low'] }, null, 'low'],
  [{ reasoning: true, thinkingLevels: ['high'] }, 'off', 'high'],
] as const)('%j thinks at the level nearest to %s: %s', (model, wanted, level) => {
  expect(normalizedThinking(model as Pick<ModelInfo, 'reasoning' | 'thinkingLevels'>, wanted)).toBe(level)
})

test('models stand together by provider and tell what they can do and cost', async () => {
  localStorage.setItem('veskbot.appearance', '{"language":"en","theme":"light"}')
  const model = (provider: string, id: string, change: Partial<ModelInfo> = {}): ModelInfo => ({
    provider, id, name: id, contextWindow: 200_000, input: ['text'], reasoning: false,
    cost: { input: 3, output: 15, cacheRead: 0, cacheWrite: 0 }, ...change,
  })
  const unknown = { input: null, output: null, cacheRead: null, cacheWrite: null }
  // The two models of provider "a" are kept apart here, so the result also proves that they are
  // brought together.
  const models = [model('a', '1'), model('openai-chatgpt', '2', { cost: unknown }), model('a', '3', { input: ['image'], reasoning: true, addedByUser: true })]
  const { result } = await renderHook(() => useModelOptions(models, [{ id: 'a', name: 'Acme' }], true), { wrapper: GallerySettings })
  expect(result.current.map(({ value, group, secondary }) => [value, group, secondary])).toEqual([
    ['["a","1"]', 'Acme', '200,000 context · $3 / $15'],
    ['["a","3"]', 'Acme', 'Added by you · 200,000 context · Reads images · Thinks · $3 / $15'],
    ['["openai-chatgpt","2"]', 'ChatGPT', '200,000 context · price unknown / price unknown'],
  ])
})
