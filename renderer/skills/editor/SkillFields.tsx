/*
 * Draws the form for a skill's name, purpose, steps and parameters without keeping any state of
 * its own. Each keystroke builds a new fields object and hands it to the owner through change, and
 * the new value comes back as a prop. Issues arrive as codes and are placed by their prefix at the
 * matching field, with the one for parameters shown below their list.
 */
import type { SkillDocumentBase, SkillParam } from '#contract/skills/document.ts'
import type { SkillIssue } from '#contract/skills/skillMarkdown.ts'

import { Button } from '../../kit/Button.tsx'
import { CloseButton } from '../../kit/CloseButton.tsx'
import { Disclosure } from '../../kit/Disclosure.tsx'
import { TextArea } from '../../kit/TextArea.tsx'
import { TextField } from '../../kit/TextField.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './SkillEditor.module.css'

/**
 * Bounds only the button that adds one. A skill that already has more is still shown in full and
 * can be edited.
 */
const MAX_PARAMS = 20

export interface SkillFieldsProps {
  /**
   * Not to be changed in place: the editor tells an edit by comparing references.
   */
  fields: SkillDocumentBase
  botName: string
  /** Each is told at its field. */
  issues: readonly SkillIssue[]
  disabled: boolean
  /**
   * Receives the complete fields, not just the one that changed, so the owner can store them as
   * they are.
   */
  change: (fields: SkillDocumentBase) => void
}

export function SkillFields({ fields, botName, issues, disabled, change }: SkillFieldsProps) {
  const t = useT()
  // Returns an object to be spread into the field's props. Without an issue it is empty, so the
  // field gets no error prop at all.
  const errorOf = (field: 'name' | 'description' | 'body'): { error?: string } => {
    // The underscore closes the field's name, so only codes of the form name_, description_ or
    // body_ plus a reason match. Of several issues for one field, the first is told. The code
    // params_invalid matches none of these and is handled below the parameters.
    const issue = issues.find((each) => each.startsWith(`${field}_`))
    return issue ? { error: t(`skills.editor.issue.${issue}`) } : {}
  }
  // Adding, removing and editing a parameter all pass through here, so the other fields are
  // carried along unchanged.
  const setParams = (params: SkillParam[]): void => change({ ...fields, params })
  // Copies the list with one entry replaced. The index has to exist, as with() throws a RangeError
  // otherwise; here it comes from the map over the same list.
  const setParam = (index: number, param: SkillParam): void => setParams(fields.params.with(index, param))
  return (
    <div className={styles['fields']}>
      <TextField
        data-dialog-initial-focus
        label={t('skills.editor.name')}
        placeholder={t('skills.editor.nameHint')}
        maxLength={80}
        autoComplete="off"
        disabled={disabled}
        value={fields.name}
        {...errorOf('name')}
        onChange={({ target }) => change({ ...fields, name: target.value })}
      />
      <TextField
        label={t('skills.editor.purpose')}
        description={t('skills.editor.purposeHint', { bot: botName })}
        maxLength={1024}
        autoComplete="off"
        disabled={disabled}
        value={fields.description}
        {...errorOf('description')}
        onChange={({ target }) => change({ ...fields, description: target.value })}
      />
      <TextArea
        label={t('skills.editor.steps')}
        placeholder={t('skills.editor.stepsHint')}
        rows={12}
        disabled={disabled}
        value={fields.body}
        {...errorOf('body')}
        onChange={({ target }) => change({ ...fields, body: target.value })}
      />
      <Disclosure title={t('skills.editor.params')} open={fields.params.length > 0}>
        <div className={styles['params']}>
          <p className={styles['hint']}>{t('skills.editor.paramHint')}</p>
          {fields.params.map((param, index) => (
            // They only change in place, so the position is who they are.
            <div key={index} className={styles['param']}>
              <div className={styles['pair']}>
                <TextField label={t('skills.editor.paramName')} maxLength={40} disabled={disabled} value={param.name} onChange={({ target }) => setParam(index, { ...param, name: target.value })} />
                <TextField label={t('skills.editor.paramDefault')} maxLength={1000} disabled={disabled} value={param.default ?? ''} onChange={({ target }) => setParam(index, withField(param, 'default', target.value))} />
              </div>
              <TextField label={t('skills.editor.paramDescription')} maxLength={200} disabled={disabled} value={param.description ?? ''} onChange={({ target }) => setParam(index, withField(param, 'description', target.value))} />
              <CloseButton label={t('skills.editor.removeParam', { name: param.name || String(index + 1) })} disabled={disabled} onClick={() => setParams(fields.params.toSpliced(index, 1))} />
            </div>
          ))}
          {issues.includes('params_invalid') && <p role="alert" className={styles['problem']}>{t('skills.editor.paramIssue')}</p>}
          <div><Button variant="secondary" disabled={disabled || fields.params.length >= MAX_PARAMS} onClick={() => setParams([...fields.params, { name: '' }])}>{t('skills.editor.addParam')}</Button></div>
        </div>
      </Disclosure>
    </div>
  )
}

/** An emptied field is no field. */
function withField(param: SkillParam, field: 'default' | 'description', value: string): SkillParam {
  // Takes the key out rather than setting it to undefined, so the parameter looks as if the field
  // had never been filled.
  const { [field]: _old, ...others } = param
  // With default emptied, { name: 'reader', default: 'x' } becomes { name: 'reader' }. Only the
  // empty string counts; a single space is kept as a value.
  return value === '' ? others : { ...others, [field]: value }
}
