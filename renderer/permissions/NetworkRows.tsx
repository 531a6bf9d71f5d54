/*
 * Lets the person choose whether commands may reach every site or just a list, and edits that
 * list. What is shown comes from the permission state, with effective values ahead of the plain
 * ones, and changes go back through save, which answers whether they were stored. The choice and
 * the list travel together in one network value, so adding or removing a site sends the whole list
 * again, and switching to all sites keeps the list for later.
 */
import { type FormEvent, useRef, useState } from 'react'

import { hostPlatform } from '../base/hostPlatform.ts'
import { PermissionRow } from '../common/PermissionRow.tsx'
import { commandNetworkNoteKey } from '../common/permissionText.ts'
import { Button } from '../kit/Button.tsx'
import { CloseButton } from '../kit/CloseButton.tsx'
import { TextField } from '../kit/TextField.tsx'
import { useT } from '../kit/texts.ts'
import styles from './NetworkRows.module.css'
import { readDomain } from './readDomain.ts'
import type { PermissionState } from './usePermissions.ts'

const MOST_DOMAINS = 200

/** Which sites commands may reach. */
export function NetworkRows({ state: { data, connected, save } }: { state: PermissionState }) {
  const t = useT()
  const form = useRef<HTMLFormElement>(null)
  const [text, setText] = useState('')
  const [invalid, setInvalid] = useState(false)
  if (!data) return null
  const { network } = data.effective ?? data
  const { allowAll, domains } = network

  const add = async (event: FormEvent): Promise<void> => {
    event.preventDefault()
    // A list that already holds 200 sites takes no further name: the result is undefined, just as
    // for text that can't be read as a domain, and both show the field's error.
    const domain = domains.length < MOST_DOMAINS ? readDomain(text) : undefined
    setInvalid(domain === undefined)
    // The set drops a site that is already listed and keeps the order. The field is emptied after
    // a successful save alone, so a failed one leaves the text for another try.
    if (domain !== undefined && (await save({ network: { allowAll, domains: [...new Set([...domains, domain])] } }))) setText('')
  }
  const remove = async (domain: string): Promise<void> => {
    // The pressed button disappears together with its row, so focus moves to the site field
    // instead of getting lost.
    if (await save({ network: { allowAll, domains: domains.filter((other) => other !== domain) } })) form.current?.querySelector('input')?.focus()
  }
  return (
    <div>
      <PermissionRow
        label={t('permissions.allowNetwork')}
        note={t(commandNetworkNoteKey(hostPlatform(), allowAll))}
        icon={{ name: 'network', tone: 'teal' }}
        options={[{ value: 'list', label: t('permissions.listedSites') }, { value: 'all', label: t('permissions.allSites') }]}
        value={allowAll ? 'all' : 'list'}
        overridden={data.overrides?.network !== undefined}
        disabled={!connected}
        change={(choice) => void save({ network: { allowAll: choice === 'all', domains } })}
        restore={() => void save({ network: null })}
      />
      {!allowAll && (
        <div className={styles['sites']}>
          {domains.length > 0 && (
            <ul aria-label={t('permissions.domains')}>
              {domains.map((domain) => (
                <li key={domain}>
                  <span title={domain}>{domain}</span>
                  <CloseButton label={t('permissions.removeDomain', { domain })} disabled={!connected} onClick={() => void remove(domain)} />
                </li>
              ))}
            </ul>
          )}
          <form ref={form} noValidate onSubmit={(event) => void add(event)}>
            <TextField
              label={t('permissions.domain')}
              hideLabel
              placeholder="example.com"
              spellCheck={false}
              autoCapitalize="off"
              value={text}
              {...(invalid && { error: t('permissions.domainInvalid') })}
              onChange={({ target }) => {
                setText(target.value)
                setInvalid(false)
              }}
            />
            <Button type="submit" variant="secondary" disabled={!connected || !text.trim()}>{t('permissions.addDomain')}</Button>
          </form>
        </div>
      )}
    </div>
  )
}
