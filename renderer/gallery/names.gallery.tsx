/*
 * Puts very long texts into the kit's components, to show whether they wrap, shorten or push the
 * layout apart. Three kinds of text are passed around: a sentence-like name, a file path and a
 * regular expression, the last two without a single space. They stand in for titles, labels,
 * notes, errors and options alike, and one chosen value links the controls that pick among them.
 */
import { useState } from 'react'

import { BotAvatar } from '../kit/Avatar.tsx'
import { Button } from '../kit/Button.tsx'
import { Card } from '../kit/Card.tsx'
import { Chip } from '../kit/Chip.tsx'
import { AppSelect } from '../kit/combobox/AppSelect.tsx'
import { Disclosure } from '../kit/Disclosure.tsx'
import { Icon } from '../kit/Icon.tsx'
import { PopupMenu } from '../kit/menu/PopupMenu.tsx'
import { PageHeading } from '../kit/PageHeading.tsx'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import { SettingsEmpty } from '../kit/settings/SettingsEmpty.tsx'
import { SettingsFold } from '../kit/settings/SettingsFold.tsx'
import { SettingsHero } from '../kit/settings/SettingsHero.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsLinkRow } from '../kit/settings/SettingsLinkRow.tsx'
import { SettingsPage } from '../kit/settings/SettingsPage.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { Switch } from '../kit/Switch.tsx'
import { Tabs } from '../kit/Tabs.tsx'
import { TextField } from '../kit/TextField.tsx'
import { Exhibit, Exhibition } from './Exhibit.tsx'
import styles from './settings.module.css'
import { useWords } from './useWords.ts'

/**
 * Has no spaces, so a line can't be broken between words; a component that relies on that will
 * overflow its box here.
 */
const path = '/home/rosa/Projects/2026-spring-catalogue/node_modules/@example/very-long-package-name-that-nobody-reads/dist/index.production.min.js'
/**
 * Shown as text and never compiled. `String.raw` keeps the backslashes as they are typed; in a
 * plain template `\x01` would turn into a control character and `\.` would lose its backslash. A
 * backtick or a dollar sign followed by an opening brace can't be added as it stands, because
 * either would be read as template syntax.
 */
const pattern = String.raw`^(?:[a-z0-9!#$%&'*+/=?^_{|}~-]+(?:\.[a-z0-9!#$%&'*+/=?^_{|}~-]+)*|"(?:[\x01-\x08\x0b\x0c\x0e-\x1f\x21\x23-\x5b\x5d-\x7f])*")@`

/** What people and programs call things: names of two hundred characters, paths and patterns. */
export function LongNames() {
  const say = useWords()
  // Both versions are repeated until they pass 200 characters and are then cut. The Chinese one
  // has 26 characters, so 8 copies give 208. The English one has 98 with its closing space, so two
  // copies give only 196 and a third is needed; the cut then falls right after "The ", and `trim`
  // drops that space, which leaves 199.
  const name = say(
    '负责整理春季目录并核对每一张图片说明和价格的研究助手'.repeat(8).slice(0, 200),
    'The research assistant who keeps the spring catalogue in order and checks every caption and price '.repeat(3).slice(0, 200).trim(),
  )
  // Shared by the segmented controls, the tabs and both selects, so a choice in one shows in the
  // others. It is the position of an option written as a string: '0' is the name at the start.
  const [chosen, setChosen] = useState('0')
  // The position serves as the value because the labels change with the language while the
  // position does not, so a choice survives switching. The short option comes last to show how a
  // small label sits beside huge ones. The tabs take the first three options and the settings row
  // the first two; when '3' is chosen elsewhere, neither of them has an option that matches.
  const options = [name, path, pattern, say('短', 'Short')].map((label, index) => ({ value: `${index}`, label }))
  return (
    <Exhibition>
      <Exhibit name="PageHeading" wide>
        <PageHeading icon="bot" tone="violet">{name}</PageHeading>
      </Exhibit>
      <Exhibit name="Button, Chip and PopupMenu">
        <Button>{name}</Button>
        <Button variant="secondary">
          <Icon name="folder" size={16} />
          {path}
        </Button>
        <Button variant="ghost">{pattern}</Button>
        <Chip tone="violet">{name}</Chip>
        <Chip>{path}</Chip>
        <PopupMenu label={name} showLabel>
          <Button variant="ghost">
            <Icon name="folder" size={16} />
            {path}
          </Button>
          <Button variant="ghost">{name}</Button>
        </PopupMenu>
      </Exhibit>
      <Exhibit name="SegmentedControl, Tabs and Combobox">
        <SegmentedControl label={say('名称', 'Names')} options={options} value={chosen} onValueChange={setChosen} />
        <Tabs label={say('名称', 'Names')} tabs={options.slice(0, 3).map((tab) => ({ ...tab, count: 12 }))} value={chosen} onValueChange={setChosen} />
        <div style={{ width: 320 }}>
          <AppSelect label={name} options={options} value={chosen} change={setChosen} />
        </div>
        <AppSelect label={name} hideLabel variant="pill" options={options} value={chosen} change={setChosen} />
      </Exhibit>
      <Exhibit name="TextField and Disclosure">
        <TextField label={path} defaultValue={name} description={name} error={pattern} />
        <Disclosure title={name}>{path}</Disclosure>
      </Exhibit>
      <Exhibit name="Card with a Bot">
        <Card style={{ display: 'flex', alignItems: 'center', gap: 12, minWidth: 0, padding: 16 }}>
          <BotAvatar size={40} label="" />
          <span style={{ minWidth: 0 }}>{name}</span>
        </Card>
      </Exhibit>
      <Exhibit name="Settings" wide>
        <SettingsPage className={styles['page']}>
          <SettingsHero icon="bot" caption={path} title={name} note={pattern}>
            <Button variant="secondary">{say('停止', 'Stop')}</Button>
          </SettingsHero>
          <SettingsSection title={name} action={<Button variant="ghost">{say('全部恢复', 'Reset all')}</Button>}>
            <SettingsRow icon="folder" label={path} note={name} info={pattern}>
              <Switch label={path} checked onCheckedChange={() => {}} />
            </SettingsRow>
            <SettingsRow icon="terminal" label={pattern}>
              <SegmentedControl label={say('名称', 'Names')} options={options.slice(0, 2)} value={chosen} onValueChange={setChosen} />
            </SettingsRow>
            <SettingsRow label={name}>
              <Button variant="secondary">{path}</Button>
            </SettingsRow>
            <SettingsLinkRow icon="key" label={path} note={pattern} trailing={<Chip>{name}</Chip>} />
            <SettingsLine tone="danger" action={<Button variant="ghost">{say('重试', 'Try again')}</Button>}>{path}</SettingsLine>
            <SettingsEmpty icon="bulb" title={path} body={pattern} />
          </SettingsSection>
          <SettingsFold icon="network" title={pattern} summary={path} />
        </SettingsPage>
      </Exhibit>
    </Exhibition>
  )
}
