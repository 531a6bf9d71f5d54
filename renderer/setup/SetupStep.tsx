import { type FormEvent, type ReactNode, useEffect, useRef } from 'react'

import { IconButton } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { Logo } from '../kit/Logo.tsx'
import { useT } from '../kit/texts.ts'
import styles from './SetupStep.module.css'

export interface SetupStepProps {
  title: string
  subtitle: string
  onBack?: () => void
  onSubmit?: () => Promise<void>
  children: ReactNode
}

/** One question of the setup. They all begin at the same place, so that nothing jumps from one to the next. */
export function SetupStep({ title, subtitle, onBack, onSubmit, children }: SetupStepProps) {
  const t = useT()
  const form = useRef<HTMLFormElement>(null)
  // By keyboard one goes on where there is something to enter, also in a step that one comes back to; else the question is read out.
  useEffect(() => {
    if (form.current?.contains(document.activeElement)) return
    const field = form.current?.querySelector<HTMLElement>('input:not([type=radio], [type=checkbox]), input[type=radio]:checked')
    const first = field ?? form.current?.querySelector<HTMLElement>('header > :first-child')
    first?.focus()
  }, [])
  const submit = (event: FormEvent): void => {
    event.preventDefault()
    void onSubmit?.()
  }
  return (
    <main className={styles['page']}>
      <form ref={form} className={styles['column']} onSubmit={submit} noValidate>
        <div className={styles['top']}>
          {onBack ? (
            <IconButton variant="ghost" label={t('common.back')} className={styles['back']} onClick={onBack}>
              <Icon name="back" size={20} />
            </IconButton>
          ) : (
            <Logo size={40} />
          )}
        </div>
        <header className={styles['header']}>
          <h1 tabIndex={-1}>{title}</h1>
          <p>{subtitle}</p>
        </header>
        {children}
      </form>
    </main>
  )
}
