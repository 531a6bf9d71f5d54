/*
 * Supplies short labels and range messages that belong to no single feature.
 */
import type { Section } from '../section.ts'

/**
 * Both range texts need {min} and {max}. 'common.numberRange' asks for a whole number,
 * 'common.amountRange' also admits fractions.
 */
export const section = {
  'common.cancel': ['取消', 'Cancel'],
  'common.close': ['关闭', 'Close'],
  'common.back': ['返回', 'Back'],
  'common.continue': ['继续', 'Continue'],
  'common.search': ['搜索', 'Search'],
  'common.loading': ['正在加载…', 'Loading…'],
  'common.retry': ['重试', 'Try again'],
  'common.numberRange': ['请输入 {min} 到 {max} 之间的整数。', 'Enter a whole number from {min} to {max}.'],
  'common.amountRange': ['请输入 {min} 到 {max} 之间的数。', 'Enter a number from {min} to {max}.'],
} as const satisfies Section
