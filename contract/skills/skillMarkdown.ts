/*
 * Writes a skill as a text with front matter, and reads such a text back into a checked document.
 * Both renderers go through render, whose quoting parseSkillFile undoes. Reading ends in
 * validateSkillFields, which also takes fields that never were in a file, so both ways report the
 * same issues.
 */
import { isSkillBodySize, SKILL_SOURCE_VERSION_MAX_CHARS, type SkillDocument, type SkillDocumentBase, SkillDocumentBaseSchema, SkillFileParamsSchema, type SkillParam } from './document.ts'
import { flat, foreignLines, oneLine, parseSkillFile, storedName } from './skillFile.ts'

/** What a person enters, before it is known to be a skill. */
export interface SkillFields {
  name: string
  description: string
  body: string
  params?: readonly SkillParam[]
}

export type SkillIssue =
  | 'front_matter'
  | 'params_invalid'
  | 'body_missing'
  | 'body_too_large'
  | 'body_invalid'
  | `${'name' | 'description'}_${'missing' | 'too_long' | 'invalid'}`

export type SkillCheck = { success: true; document: SkillDocumentBase } | { success: false; issues: SkillIssue[] }

export const renderSkillMarkdown = (fields: SkillFields): string => render(fields, [], [])

/** The file of a skill as it is stored, with what its `previous` one said besides. */
export function renderStoredSkill(fields: SkillFields, version: number, previous = ''): string {
  // The old name, description and `veskbot-` name, params and version lines are not among these,
  // so the fresh ones aren't written twice. An empty `previous` gives no lines.
  const foreign = foreignLines(previous)
  return render(fields, foreign.fields, [...foreign.metadata, `veskbot-version: ${version}`])
}

function render({ name, description, body, params = [] }: SkillFields, others: readonly string[], otherMetadata: readonly string[]): string {
  // Encoded a second time, the JSON starts and ends with a double quote, which makes the reader
  // decode it instead of cutting at "#". parseSkillMarkdown gets the same JSON either way.
  const json = JSON.stringify(params)
  // A reader would take what follows a blank and "#" for a comment.
  const own = params.length > 0 ? [`veskbot-params: ${/\s#/.test(json) ? JSON.stringify(json) : json}`] : []
  // The indent keeps these lines under `metadata:`; at the margin they would be read as fields.
  const metadata = [...own, ...otherMetadata].map((line) => `  ${line}`)
  return [
    '---',
    `name: ${frontMatterValue(name)}`,
    `description: ${frontMatterValue(oneLine(description))}`,
    ...others,
    ...(metadata.length > 0 ? ['metadata:', ...metadata] : []),
    '---',
    '',
    body,
  ].join('\n')
}

export function parseSkillMarkdown(text: string): SkillCheck {
  const file = parseSkillFile(text)
  if (!file.frontMatter) return { success: false, issues: ['front_matter'] }
  const json = file.metadata.get('veskbot-params')?.trim()
  // Undefined means broken, unlike an empty list. Validation then runs without parameters but with
  // `params_invalid` already found, so the other issues are still reported.
  const params = json ? parseParams(json) : []
  const read = (value = ''): string => unfilled(flat(value))
  return validateSkillFields(
    { name: read(storedName(file)), description: read(file.fields.get('description')), body: file.body, params: params ?? [] },
    params ? [] : ['params_invalid'],
  )
}

/** What a skill's file holds; nothing when it isn't one. */
export function readSkillDocument(text: string): SkillDocument | undefined {
  const check = parseSkillMarkdown(text)
  if (!check.success) return undefined
  const { metadata, sourceFields } = parseSkillFile(text)
  // NaN without the key and 0 for an empty value: both fail the test below, and the version is
  // left out.
  const version = Number(metadata.get('veskbot-version'))
  const sourceVersion = flat(metadata.get('version') ?? '').slice(0, SKILL_SOURCE_VERSION_MAX_CHARS)
  return {
    ...check.document,
    ...(sourceFields.length > 0 && { sourceFields: [...sourceFields] }),
    ...(Number.isSafeInteger(version) && version > 0 && { version }),
    ...(sourceVersion && { sourceVersion }),
  }
}

export function validateSkillFields(fields: SkillFields, found: readonly SkillIssue[] = []): SkillCheck {
  const issues = new Set(found)
  if (fields.body.trim() === '') issues.add('body_missing')
  const { data, error } = SkillDocumentBaseSchema.safeParse(fields)
  for (const { path: [field], code } of error?.issues ?? []) {
    if (field === 'params') issues.add('params_invalid')
    else if (field === 'body') issues.add(bodyIssue(fields.body))
    else if (field === 'name' || field === 'description') {
      // The minimum is one character after trimming, so `too_small` means missing; a name of 81
      // characters gives `name_too_long`.
      issues.add(`${field}_${code === 'too_small' ? 'missing' : code === 'too_big' ? 'too_long' : 'invalid'}`)
    }
  }
  if (data && issues.size === 0) return { success: true, document: data }
  // A schema error outside the four fields, such as an unknown key, adds no issue above; the
  // fallback keeps a refusal from having an empty list.
  return { success: false, issues: issues.size > 0 ? [...issues] : ['body_invalid'] }
}

function bodyIssue(body: string): SkillIssue {
  if (body.trim() === '') return 'body_missing'
  return isSkillBodySize(body) ? 'body_invalid' : 'body_too_large'
}

function parseParams(json: string): SkillParam[] | undefined {
  try {
    // `data` is undefined when the schema refuses, the same answer as for broken JSON. Duplicate
    // names pass here and are refused by SkillDocumentBaseSchema.
    return SkillFileParamsSchema.safeParse(JSON.parse(json)).data
  } catch {
    return undefined
  }
}

/** Bare where every reader of such files takes it for the same text, and else in double quotes. */
const frontMatterValue = (text: string): string =>
  /^[\p{L}_](?:[^\p{Cc}:#]*[^\p{Cc}\s:#])?$/u.test(text) && !/^(?:true|false|yes|no|on|off|y|n|null)$/i.test(text) ? text : JSON.stringify(text)

/** The placeholder of a template that nobody has filled in, such as "<name>", is no value. */
const unfilled = (text: string): string => (/^(?:<[^<>]*>|\{\{[^{}]*\}\})$/.test(text) ? '' : text)
