/*
 * Shows a record's time in the reader's language and keeps the unformatted string in `dateTime`.
 */
import { messageDateTime } from '../common/timeLabels.ts'
import { useTexts } from '../kit/texts.ts'

export function RecordTime({ at }: { at: string }) {
  const { language } = useTexts()
  return <time dateTime={at}>{messageDateTime(new Date(at), language)}</time>
}
