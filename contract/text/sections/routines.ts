/*
 * Explains in both languages what is wrong with a five-field cron expression, with one text for
 * its syntax and one for each field.
 */
import type { Section } from '../section.ts'

/**
 * The ranges are plain words here, so they must agree with what the check accepts. The example 0 9
 * * * 1-5 means 9:00 from Monday to Friday.
 */
export const section = {
  'routines.cronError.syntax': ['请填写五项，用空格分开，例如 0 9 * * 1-5。', 'Enter five fields with spaces between them, such as 0 9 * * 1-5.'],
  'routines.cronError.minute': ['分钟应为 0 到 59。', 'Minutes go from 0 to 59.'],
  'routines.cronError.hour': ['小时应为 0 到 23。', 'Hours go from 0 to 23.'],
  'routines.cronError.day': ['日期应为 1 到 31。', 'Days go from 1 to 31.'],
  'routines.cronError.month': ['月份应为 1 到 12。', 'Months go from 1 to 12.'],
  'routines.cronError.weekday': ['星期应为 0 到 7，0 和 7 都表示星期日。', 'Weekdays go from 0 to 7, where 0 and 7 are Sunday.'],
  'routines.navigationFailed': ['找不到要打开的对话。', 'The conversation to open could not be found.'],
} as const satisfies Section
