/*
 * Shows the button at the foot of the sidebar and, while open, a card above it with the profile,
 * language, theme and the ways to other places. Language and theme are saved through update and
 * leave the card open. Every other choice closes the card first, which puts the focus on the
 * button, and only then opens a page, the settings or a dialog.
 */
import { useId, useState } from 'react'

import type { SettingsPatch } from '#contract/settings/settings.ts'

import { hostPlatform } from '../base/hostPlatform.ts'
import { type AppPanel, useNavigation } from '../base/navigation.ts'
import { useRpc } from '../base/rpc.ts'
import { useSettings } from '../base/settings.ts'
import { Avatar } from '../kit/Avatar.tsx'
import { Button } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { placeMenu, PopupMenuCard } from '../kit/menu/PopupMenuCard.tsx'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import { useOpenMemory } from '../memory/useOpenMemory.ts'
import styles from './AppMenu.module.css'
import { AppMenuButton } from './AppMenuButton.tsx'

/** As wide as the rows of the sidebar. */
const WIDTH = 256

/**
 * The order is the order of the segments. Each value is also the end of a text key, so 'zh' is
 * labelled by 'language.zh', and a new value needs a text of that name.
 */
const languages = ['system', 'zh', 'en'] as const
const themes = ['system', 'light', 'dark'] as const
/**
 * Pairs of panel and icon. The panel name serves three times: 'about' is the React key, the state
 * given to showPanel and the end of the text key 'appMenu.about'.
 */
const panels = [['about', 'info'], ['feedback', 'message'], ['updates', 'refresh']] as const

/** Leads to all that concerns the application itself. */
export function AppMenu() {
  // Only tells whether there is a connection. Without a peer the language and theme controls are
  // disabled, because a choice could not be saved.
  const { peer } = useRpc()
  // Settings may still be undefined here. The language then shows as 'system' and the avatar as
  // absent, while theme comes as a value of its own.
  const { settings, theme, update, t } = useSettings()
  const { openSettings, openPage, showDialog } = useNavigation()
  const openMemory = useOpenMemory()
  // Ties the button to the card for assistive technology. The button names this id only while
  // open, since the card is not in the document otherwise.
  const cardId = useId()
  // Kept as state and not as a ref, because the card is placed by this element: setting it renders
  // again, and the card is drawn only once the element exists.
  const [button, setButton] = useState<HTMLButtonElement | null>(null)
  const [open, setOpen] = useState(false)

  // For Escape and for choices that lead elsewhere. Leaving the card in another way only sets open
  // to false, so the focus is not pulled back from where the person went.
  const close = (): void => {
    setOpen(false)
    // What opens next gives the focus back to where it finds it.
    button?.focus({ preventScroll: true })
  }
  // A choice that could not be kept goes back to what it was.
  const change = (patch: SettingsPatch): void => void update(patch).catch(() => {})
  const showPanel = (state: AppPanel): void => {
    close()
    // A fresh key for each opening makes Dialogs mount the panel anew, so nothing typed or chosen
    // in an earlier one is carried over.
    showDialog({ owner: 'app-panel', key: crypto.randomUUID(), state })
  }
  return (
    <>
      <AppMenuButton
        ref={setButton}
        t={t}
        image={settings?.userAvatar}
        data-connectors-trigger
        aria-haspopup="dialog"
        aria-expanded={open}
        aria-controls={open ? cardId : undefined}
        onClick={() => setOpen(!open)}
      />
      {open && button && (
        <PopupMenuCard
          id={cardId}
          label={t('appMenu.title')}
          button={button}
          place={(box, viewport) => ({ ...placeMenu(box, 'above', viewport), width: WIDTH })}
          onLeave={() => setOpen(false)}
          onEscape={close}
        >
          <Button variant="ghost" onClick={() => showPanel('profile')}>
            <Avatar image={settings?.userAvatar ?? null} size={38} label="" />
            <span className={styles['profile']}>
              <b>{t('appMenu.profile')}</b>
              <small>{t('appMenu.editAvatar')}</small>
            </span>
          </Button>
          <SegmentedControl
            label={t('language.label')}
            className={styles['choice']}
            options={languages.map((value) => ({ value, label: t(`language.${value}`) }))}
            value={settings?.language ?? 'system'}
            disabled={!peer}
            onValueChange={(language) => change({ language })}
          />
          <SegmentedControl
            label={t('theme.label')}
            className={styles['choice']}
            options={themes.map((value) => ({ value, label: t(`theme.${value}`) }))}
            value={theme}
            disabled={!peer}
            onValueChange={(next) => change({ theme: next })}
          />
          <Button
            variant="ghost"
            onClick={() => {
              // Must come before openPage: in the other order the focus would be pulled back to
              // the button after the page was asked for.
              close()
              openPage('connectors')
            }}
          >
            <Icon name="plug" size={16} />
            {t('connectors.title')}
          </Button>
          <Button
            variant="ghost"
            onClick={() => {
              close()
              openMemory({ scope: 'user', ownerId: 'user' })
            }}
          >
            <Icon name="star" size={16} />
            {t('appMenu.aboutYou')}
          </Button>
          <Button
            variant="ghost"
            onClick={() => {
              close()
              openSettings('general')
            }}
          >
            <Icon name="settings" size={16} />
            {t('settings.title')}
            <kbd className={styles['shortcut']}>{hostPlatform() === 'darwin' ? '⌘,' : 'Ctrl+,'}</kbd>
          </Button>
          {panels.map(([panel, icon]) => (
            <Button key={panel} variant="ghost" onClick={() => showPanel(panel)}>
              <Icon name={icon} size={16} />
              {t(`appMenu.${panel}`)}
            </Button>
          ))}
        </PopupMenuCard>
      )}
    </>
  )
}
