/*
 * Renders a popup menu with a button for each addition mode it is given, and a click hands that
 * mode to `send`. It keeps no state: the caller decides which modes are offered and when the menu
 * is disabled.
 */
import type { ChatAdditionMode } from '#contract/chat/additions.ts'

import { Button } from '../kit/Button.tsx'
import { IconTile, type IconTileProps } from '../kit/IconTile.tsx'
import { PopupMenu } from '../kit/menu/PopupMenu.tsx'
import { useT } from '../kit/texts.ts'
import styles from './Composer.module.css'

export interface SendOptionsProps {
  /** The ways in which whoever works now can take another message. */
  modes: readonly ChatAdditionMode[]
  disabled: boolean
  send: (mode: ChatAdditionMode) => void
}

/**
 * The record covers the whole ChatAdditionMode union, so a newly added mode fails type checking
 * until it gets an icon and a tone here.
 */
const tiles: Readonly<Record<ChatAdditionMode, Pick<IconTileProps, 'icon' | 'tone'>>> = {
  steer: { icon: 'bolt', tone: 'orange' },
  followUp: { icon: 'clock', tone: 'amber' },
}

/** When a message that is written during a reply reaches the Bot. */
export function SendOptions({ modes, disabled, send }: SendOptionsProps) {
  const t = useT()
  return (
    <PopupMenu label={t('chat.sendOptions')} icon="chevron" placement="above" disabled={disabled}>
      <p className={styles['choice']}>{t('agentWork.whileBusy')}</p>
      {modes.map((mode) => (
        <Button key={mode} variant="ghost" onClick={() => send(mode)}>
          <IconTile {...tiles[mode]} size="sm" />
          {t(`chat.addition.${mode}`)}
        </Button>
      ))}
    </PopupMenu>
  )
}
