/*
 * Checks the wording of run failures and of plan steps, both for known input and for input without
 * words of its own.
 */
import { expect, test } from 'vitest'

import { AgentErrorCodeSchema } from '#contract/runs/errorCode.ts'
import { createTranslator } from '#contract/text/translator.ts'

import { failureReasonKey, imageRunErrorText, runErrorText } from './failureText.ts'
import { localizedPlanStepTitle } from './groupPlanText.ts'

const t = createTranslator('en')

test('a failure is told in the nearest words there are, never as its code', () => {
  expect(failureReasonKey('proxy_unavailable')).toBe('errors.proxy_unavailable_no_address')
  // Plain objects inherit a `constructor`, so a careless lookup by code would find something here.
  expect(failureReasonKey('constructor')).toBeUndefined()
  expect(runErrorText('image_timeout', t)).toBe(t('errors.image_timeout'))
  expect(imageRunErrorText('image_timeout', t)).toBe(t('media.error.image_timeout'))
  // This code has no wording for images, so the general one is used.
  expect(imageRunErrorText('output_limit', t)).toBe(t('errors.output_limit'))
  expect([runErrorText('', t), runErrorText('new_code', t), imageRunErrorText('new_code', t)]).toEqual([
    '',
    t('errors.genericFailure'),
    t('media.multi.failureGeneric'),
  ])
})

test('each reason for the end of a run is told in words of its own', () => {
  // Comparing the codes left over with an empty list makes a failure name those that lack a text.
  expect(AgentErrorCodeSchema.options.filter((code) => !failureReasonKey(code))).toEqual([])
})

// A title in two languages is cut to the wanted one; an unknown title stays as it is.
test.each([
  ['修复发现的问题 / Fix what was found', 'en', 'Fix what was found'],
  ['Check again', 'zh', '重新检查'],
  ['Check the rest', 'zh', 'Check the rest'],
  ['', 'en', 'Untitled step'],
] as const)('the plan step %j in %s', (title, language, shown) => {
  expect(localizedPlanStepTitle(title, language)).toBe(shown)
})
