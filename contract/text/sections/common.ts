import type { Section } from '../section.ts'

export const section = {
  'common.cancel': ['取消', 'Cancel'],
  'common.close': ['关闭', 'Close'],
  'common.retry': ['重试', 'Try again'],
} as const satisfies Section
