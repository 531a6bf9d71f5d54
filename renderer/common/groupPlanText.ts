import { teamsEn, teamsZh } from '#contract/text/areas.ts'
import type { Language } from '#contract/text/language.ts'

/** A text about a group's plan in a language that need not be the interface's. */
export function groupPlanText(language: Language, key: string, values: Readonly<Record<string, string | number | null | undefined>> = {}): string {
  const table = language === 'zh' ? teamsZh : teamsEn
  const template = (values['count'] === 1 ? table.get(`${key}.one`) : undefined) ?? table.get(key) ?? key
  return template.replace(/\{(\w+)\}/g, (placeholder, name: string) =>
    Object.hasOwn(values, name) && values[name] != null ? String(values[name]) : placeholder,
  )
}

/** Steps that every plan may have, whose titles are stored in the language of their time or in both. */
const repairs = ['group.plan.repair.fix', 'group.plan.repair.recheck'] as const

export function localizedPlanStepTitle(title: string | null | undefined, language: Language): string {
  if (!title) return groupPlanText(language, 'group.plan.step.untitled')
  const repair = repairs.find((key) => {
    const [chinese, english] = [groupPlanText('zh', key), groupPlanText('en', key)]
    return [chinese, english, `${chinese} / ${english}`].includes(title)
  })
  return repair ? groupPlanText(language, repair) : title
}
