/*
 * Lets the person renew a connection's sign-in from the inbox. The connector is read first: with
 * `oauth` an authorization is started and followed by its id, otherwise the details open so that a
 * key can be typed. Operations, actions, the authorization and the change event share one
 * `changed` callback, which bumps a counter for the details and refreshes the inbox.
 */
import { useState } from 'react'

import { useRpcEvent } from '../../base/rpc.ts'
import { useOpenConnection } from '../../common/useOpenConnection.ts'
import { ConnectorDetails } from '../../connections/details/ConnectorDetails.tsx'
import { useAuthorization } from '../../connections/basics/useAuthorization.ts'
import { useConnectorAction } from '../../connections/basics/useConnectorAction.ts'
import { useConnectorOperations } from '../../connections/basics/useConnectorOperations.ts'
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './card.module.css'

/** A connection whose sign-in has ended. It is renewed right here, or where its key is typed. */
export function ConnectorCard({ connectorId: id, refresh }: { connectorId: string; refresh: () => unknown }) {
  const t = useT()
  const openConnection = useOpenConnection()
  const [isOpen, setOpen] = useState(false)
  // The number itself means nothing; a new value tells ConnectorDetails that the connector may
  // have changed.
  const [snapshot, setSnapshot] = useState(0)
  const changed = (): void => {
    setSnapshot((count) => count + 1)
    refresh()
  }
  // The event comes for every connector, so changes to others are ignored.
  useRpcEvent('connectors.changed', ({ connectorId }) => connectorId === id && changed())
  const operations = useConnectorOperations(changed)
  const { run, error, disabled } = useConnectorAction(changed)
  const authorization = useAuthorization(changed)

  const authorize = async (): Promise<void> => {
    const answer = await run(async (peer, signal) => {
      const { auth, connector } = await peer.call('connectors.get', { id }, { signal })
      // The revision comes from the read just before, so the request names the state of the
      // connector it was based on. `typed` marks the case where there is no authorization to
      // follow.
      return auth === 'oauth' ? await peer.call('connectors.authorize', { id, expectedRevision: connector.revision }, { signal }) : 'typed'
    })
    // A falsy answer means there is nothing to go on with, so neither the details nor a sign-in is
    // opened.
    if (answer === 'typed') setOpen(true)
    else if (answer) authorization.begin(answer.authorizationId)
  }
  const cancel = async (): Promise<void> => {
    const { id: authorizationId } = authorization
    if (authorizationId === undefined) return
    // The id is forgotten only after a truthy answer. If the cancel fails, the card still shows
    // the sign-in as running and the cancel button stays.
    if (await run((peer, signal) => peer.call('connectors.cancelAuthorization', { authorizationId }, { signal }))) authorization.forget()
  }
  const isSigningIn = authorization.id !== undefined
  // An error of the latest action comes before a failed sign-in, so one message is shown at a
  // time.
  const problem = error ?? (authorization.failed ? 'connectors.signInFailed' : undefined)
  return (
    <>
      <p className={styles['lines']} role={isSigningIn ? 'status' : undefined}>{t(isSigningIn ? 'connectors.authorizing' : 'connectors.reauthNote')}</p>
      {problem && <p role="alert" className={styles['error']}>{t(problem)}</p>}
      <div className={styles['actions']}>
        {isSigningIn ? (
          <Button variant="secondary" disabled={disabled} onClick={() => void cancel()}>{t('connectors.cancelAuth')}</Button>
        ) : (
          <Button disabled={disabled} onClick={() => void authorize()}>{t('connectors.reauthorize')}</Button>
        )}
        <Button variant="ghost" onClick={() => setOpen(true)}>{t('connectors.viewConnection')}</Button>
      </div>
      {isOpen && (
        <ConnectorDetails
          id={id}
          snapshot={snapshot}
          operations={operations}
          openTokens={(secretName) => openConnection({ id, connectorId: id }, { secretName })}
          changed={changed}
          close={() => setOpen(false)}
        />
      )}
    </>
  )
}
