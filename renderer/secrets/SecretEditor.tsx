/*
 * Draws the dialog in which a secret is added or changed. The fields live in local state, and each
 * render works out from them whether saving is possible and which problem to show. Submitting
 * gathers them into one secrets.set call through run, which turns a failure into a text key by way
 * of secretError. The dialog closes itself only when run reports success, so after a failure what
 * was typed is still there.
 */
import { type FormEvent, useId, useState } from 'react'

import { reservedSecretName } from '#contract/secrets/reservedSecretName.ts'
import { SecretNameSchema, type UserSecretMeta } from '#contract/secrets/secret.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { useAction } from '../common/useAction.ts'
import { Button } from '../kit/Button.tsx'
import { Overlay } from '../kit/dialog/Overlay.tsx'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import { TextField } from '../kit/TextField.tsx'
import { useT } from '../kit/texts.ts'
import { BotChoice } from './BotChoice.tsx'
import styles from './SecretEditor.module.css'
import { secretError } from './secretError.ts'

/**
 * Handed to BotChoice as the most Bots that one secret may be assigned to.
 */
const MOST_BOTS = 64

/** Adds a secret, or changes all of one but its name. A value that is left empty stays as it is. */
export function SecretEditor({ secret, close }: { secret: UserSecretMeta | undefined; close: () => void }) {
  const t = useT()
  const formId = useId()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  // Used for a new secret only: an existing one keeps secret.name, and its name field is not
  // drawn.
  const [name, setName] = useState('')
  // Starts empty even for a secret that has a value, since the metadata says only whether there is
  // one.
  const [value, setValue] = useState('')
  const [description, setDescription] = useState(secret?.description ?? '')
  const [kind, setKind] = useState(secret?.assignment.kind ?? 'all')
  // Not cleared when the kind changes, so going to 'all' and back brings the same Bots up again.
  const [bots, setBots] = useState<readonly string[]>(secret?.assignment.kind === 'bots' ? secret.assignment.bots : [])
  const problem = secret ? undefined : nameProblem(name)
  const isForNobody = kind === 'bots' && bots.length === 0
  // A new secret needs a value, while one with hasValue may be saved with the field empty. The
  // value is not trimmed, so a single space counts as one.
  const isComplete = !problem && (secret?.hasValue || value !== '') && !isForNobody

  const save = async (event: FormEvent): Promise<void> => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    if (!isComplete) return
    // Bots that are still chosen in state are left out when the kind is 'all'.
    const assignment = kind === 'all' ? { kind } : { kind, bots: [...bots] }
    // Spreading an empty string adds no key, so an untouched value is not sent at all. For a
    // secret at revision 3 this gives its name, description, assignment and expectedRevision 3; a
    // new secret sends no expectedRevision.
    const change = { name: secret?.name ?? name, description, assignment, ...(value && { value }), ...(secret && { expectedRevision: secret.revision }) }
    if (await run(() => requirePeer(peer).call('secrets.set', change), secretError)) close()
  }
  // The save button is given to Overlay and stands outside the form, so the shared formId is what
  // makes it submit.
  return (
    <Overlay
      narrow
      title={secret ? secret.name : t('connectors.secrets.create')}
      icon="key"
      tone="violet"
      busy={busy}
      close={close}
      problem={error ? t(error) : isForNobody ? t('connectors.secrets.selectBot') : undefined}
      action={<Button type="submit" form={formId} loading={busy} disabled={!peer || !isComplete}>{t('connectors.secrets.save')}</Button>}
    >
      <form id={formId} noValidate className={styles['form']} onSubmit={(event) => void save(event)}>
        {!secret && (
          <TextField
            data-dialog-initial-focus
            label={t('connectors.secrets.name')}
            description={t('connectors.secrets.nameHint')}
            placeholder={t('connectors.secrets.namePlaceholder')}
            maxLength={64}
            spellCheck={false}
            autoComplete="off"
            disabled={busy}
            value={name}
            {...(name && problem && problem !== 'connectors.secrets.nameHint' && { error: t(problem) })}
            onChange={({ target }) => setName(target.value.toUpperCase().replaceAll(/[\s-]/g, '_'))}
          />
        )}
        <TextField
          data-dialog-initial-focus
          label={t('connectors.secrets.value')}
          description={t('connectors.secrets.valueNote')}
          placeholder={t(secret?.hasValue ? 'connectors.secrets.valueKept' : 'connectors.secrets.valuePlaceholder')}
          type="password"
          spellCheck={false}
          autoComplete="new-password"
          disabled={busy}
          value={value}
          onChange={({ target }) => setValue(target.value)}
        />
        <TextField
          label={t('connectors.secrets.description')}
          placeholder={t('connectors.secrets.descriptionPlaceholder')}
          maxLength={4096}
          autoComplete="off"
          disabled={busy}
          value={description}
          onChange={({ target }) => setDescription(target.value)}
        />
        <div className={styles['bots']}>
          <span aria-hidden>{t('connectors.secrets.assignment')}</span>
          <SegmentedControl
            label={t('connectors.secrets.assignment')}
            options={[{ value: 'all', label: t('connectors.secrets.assignment.all') }, { value: 'bots', label: t('connectors.secrets.assignment.bots') }]}
            value={kind}
            disabled={busy}
            onValueChange={setKind}
          />
          {kind === 'bots' && <BotChoice label={t('connectors.secrets.assignment')} chosen={bots} most={MOST_BOTS} disabled={busy} onChange={setBots} />}
        </div>
      </form>
    </Overlay>
  )
}

/**
 * The form is checked before the reserved names. The field already shows nameHint as its
 * description, so that key is not repeated as an error. Typing 'ld preload' becomes LD_PRELOAD,
 * which has a valid form but is reserved.
 */
function nameProblem(name: string): TextKey | undefined {
  if (!SecretNameSchema.safeParse(name).success) return 'connectors.secrets.nameHint'
  return reservedSecretName(name) ? 'connectors.secrets.nameReserved' : undefined
}
