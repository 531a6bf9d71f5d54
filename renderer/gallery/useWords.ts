import { useSettings } from '../shell/settings.ts'

/** Examples speak both languages without a place among the interface's texts. */
export function useWords(): (chinese: string, english: string) => string {
  const { language } = useSettings()
  return (chinese, english) => (language === 'zh' ? chinese : english)
}
