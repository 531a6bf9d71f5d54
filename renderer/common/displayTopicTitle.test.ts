/*
 * Checks which titles shrink to a workflow's name, which give way to the supplied title and which
 * stay.
 */
import { expect, test } from 'vitest'

import { displayTopicTitle } from './displayTopicTitle.ts'

// A version v0 or trailing words fit neither pattern.
test.each([
  ['运行工作流「周报」 (v2)\n参数：城市=北京', '周报'],
  ['运行常用计划「周报」 (v0)', '运行常用计划「周报」 (v0)'],
  ['Run workflow "Weekly" (v12) Parameters: city=Rome', 'Weekly'],
  ['Run workflow "Weekly" and then rest', 'Run workflow "Weekly" and then rest'],
  ['Forwarded chat / 转发聊天记录', 'Forwarded'],
  ['Two days in the mountains', 'Two days in the mountains'],
])('the title %j reads %j', (title, shown) => {
  expect(displayTopicTitle(title, 'Forwarded')).toBe(shown)
})
