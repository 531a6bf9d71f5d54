/*
 * Wraps DatePicker with translated labels, a locale and a first weekday, all taken from the
 * interface language.
 */
import { useMemo } from 'react'

import { useTexts } from '../texts.ts'
import { DatePicker, type DatePickerProps } from './DatePicker.tsx'

/** A date picker that speaks the interface's language and begins its weeks where readers of it expect. */
export function DateField({ mode = 'date', ...rest }: Omit<DatePickerProps, 'labels' | 'locale' | 'weekStartsOn'>) {
  const { t, language } = useTexts()
  // The mode is a dependency because it selects the placeholder's text key.
  const labels = useMemo(
    () => ({
      placeholder: t(`datePicker.placeholder.${mode}`),
      previousMonth: t('datePicker.previousMonth'),
      nextMonth: t('datePicker.nextMonth'),
      today: t('datePicker.today'),
      tomorrow: t('datePicker.tomorrow'),
      nextMonday: t('datePicker.nextMonday'),
      clear: t('datePicker.clear'),
      time: t('datePicker.time'),
      hour: t('datePicker.hour'),
      minute: t('datePicker.minute'),
    }),
    [t, mode],
  )
  // Only "zh" gets zh-CN and weeks from Monday (1); every other language falls to en-US and weeks
  // from Sunday (0).
  const isChinese = language === 'zh'
  return <DatePicker {...rest} mode={mode} labels={labels} locale={isChinese ? 'zh-CN' : 'en-US'} weekStartsOn={isChinese ? 1 : 0} />
}
