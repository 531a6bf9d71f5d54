/*
 * Finds the component registered for the owner of the current dialog and gives it the state and a
 * close bound to that dialog's key.
 */
import { type ComponentType, Suspense } from 'react'

import { type Dialog, type DialogOwner, type DialogProps, useNavigation } from '../base/navigation.ts'
import { dialogs } from './places.ts'

/** The dialog that somebody asked for last. */
export function Dialogs() {
  const { dialog, closeDialog } = useNavigation()
  return dialog && <Suspense>{show(dialog, () => closeDialog(dialog.key))}</Suspense>
}

function show<Owner extends DialogOwner>({ owner, key, state }: Dialog<Owner>, close: () => void) {
  const Shown: ComponentType<DialogProps<Owner>> | undefined = dialogs[owner]
  // A new key mounts afresh; an owner without a component shows nothing.
  return Shown && <Shown key={key} state={state} close={close} />
}
