import { useTexts } from '../kit/texts.ts'

/** Examples speak both languages without a place among the interface's texts. */
export function useWords(): (chinese: string, english: string) => string {
  const { language } = useTexts()
  return (chinese, english) => (language === 'zh' ? chinese : english)
}
