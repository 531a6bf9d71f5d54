import { Button, IconButton } from '../../kit/Button.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { TextField } from '../../kit/TextField.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './adding.module.css'
import type { Variable } from './ownServer.ts'

const MOST_ROWS = 64

export interface ValueRowsProps {
  rows: readonly Variable[]
  /** Variables, which may hold keys. Else the arguments of a command. */
  named?: boolean
  disabled: boolean
  change: (rows: readonly Variable[]) => void
}

export function ValueRows({ rows, named = false, disabled, change }: ValueRowsProps) {
  const t = useT()
  const edit = (index: number, patch: Partial<Variable>): void => change(rows.map((row, at) => (at === index ? { ...row, ...patch } : row)))
  return (
    <div role="group" aria-label={t(named ? 'connectors.paste.variables' : 'connectors.paste.arguments')} className={styles['values']}>
      <span aria-hidden>{t(named ? 'connectors.paste.variables' : 'connectors.paste.arguments')}</span>
      {rows.map(({ name, value }, index) => (
        <div key={index} className={styles['value']}>
          {named && (
            <TextField
              hideLabel
              label={t('connectors.paste.variable')}
              placeholder={t('connectors.paste.variable')}
              maxLength={64}
              spellCheck={false}
              autoComplete="off"
              disabled={disabled}
              value={name}
              onChange={({ target }) => edit(index, { name: target.value })}
            />
          )}
          <TextField
            hideLabel
            label={named ? t('connectors.paste.value') : t('connectors.paste.argument', { index: String(index + 1) })}
            placeholder={named ? t('connectors.paste.value') : undefined}
            type={named ? 'password' : 'text'}
            maxLength={4096}
            spellCheck={false}
            autoComplete={named ? 'new-password' : 'off'}
            disabled={disabled}
            value={value}
            onChange={({ target }) => edit(index, { value: target.value })}
          />
          <IconButton variant="ghost" label={t('connectors.remove')} disabled={disabled} onClick={() => change(rows.filter((_row, at) => at !== index))}>
            <Icon name="close" size={14} />
          </IconButton>
        </div>
      ))}
      <Button variant="secondary" disabled={disabled || rows.length >= MOST_ROWS} onClick={() => change([...rows, { name: '', value: '' }])}>
        {t(named ? 'connectors.paste.addVariable' : 'connectors.paste.addArgument')}
      </Button>
    </div>
  )
}
