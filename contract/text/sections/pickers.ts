/*
 * Holds the words of the search box that narrows a list and of the date and time picker, as pairs
 * of Chinese and English.
 */
import type { Section } from '../section.ts'

/**
 * The placeholder {count} has to stay in both texts of moreResults, or that language loses the
 * number. The picker has one placeholder text for each of its three forms: date, time, or both.
 */
export const section = {
  'combobox.searchPlaceholder': ['搜索', 'Search'],
  'combobox.searchCategories': ['搜索分类', 'Search categories'],
  'combobox.noResults': ['没有找到', 'Nothing found'],
  'combobox.moreResults': ['还有 {count} 项，继续输入可缩小范围', '{count} more. Keep typing to narrow them down.'],

  'datePicker.placeholder.date': ['选择日期', 'Choose a date'],
  'datePicker.placeholder.time': ['选择时间', 'Choose a time'],
  'datePicker.placeholder.datetime': ['选择日期和时间', 'Choose a date and time'],
  'datePicker.previousMonth': ['上个月', 'Previous month'],
  'datePicker.nextMonth': ['下个月', 'Next month'],
  'datePicker.today': ['今天', 'Today'],
  'datePicker.tomorrow': ['明天', 'Tomorrow'],
  'datePicker.nextMonday': ['下周一', 'Next Monday'],
  'datePicker.clear': ['清除', 'Clear'],
  'datePicker.time': ['时间', 'Time'],
  'datePicker.hour': ['小时', 'Hour'],
  'datePicker.minute': ['分钟', 'Minute'],
} as const satisfies Section
