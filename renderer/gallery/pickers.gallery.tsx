/*
 * Shows the controls that open a list, a calendar or a menu to choose from, each in several looks.
 * The model and the zone are held by the page, while the date fields sit in a component of their
 * own. Lists of options are rebuilt on each render, which lets their labels follow the language
 * while the chosen values stay as they are.
 */
import { useState } from 'react'

import { BotAvatar } from '../kit/Avatar.tsx'
import { AppSelect } from '../kit/combobox/AppSelect.tsx'
import { Combobox } from '../kit/combobox/Combobox.tsx'
import { useComboboxText } from '../kit/combobox/useComboboxText.ts'
import { DateField } from '../kit/dates/DateField.tsx'
import { PopupMenu } from '../kit/menu/PopupMenu.tsx'
import { Exhibit, Exhibition } from './Exhibit.tsx'
import { MenuEntries } from './MenuEntries.tsx'
import { useWords } from './useWords.ts'

export function Pickers() {
  const say = useWords()
  // The wording that Combobox needs from outside. It is spread into each bare Combobox below;
  // AppSelect is used without it.
  const texts = useComboboxText()
  // Shared by the comboboxes in their different looks, so a choice made in one shows in the rest.
  // Each look with an `id` gets one of its own, such as `model-pill`, because ids must be unique
  // in the document.
  const [model, setModel] = useState('sonnet')
  const [zone, setZone] = useState('Asia/Shanghai')
  // Covers the cases a list has to draw: two groups, a second line, an option without one, and one
  // that can't be chosen. For odd positions, Claude Sonnet and GPT mini, the avatar is marked
  // unknown; for even ones `index % 2` is 0, and spreading 0 adds no property.
  const models = [
    { value: 'opus', label: 'Claude Opus', group: 'Anthropic', secondary: say('上下文 200,000 · 可深入思考', '200,000 context · Thinks') },
    { value: 'sonnet', label: 'Claude Sonnet', group: 'Anthropic', secondary: say('上下文 200,000', '200,000 context') },
    { value: 'gpt', label: 'GPT', group: 'OpenAI', secondary: say('上下文 400,000 · 可读图片', '400,000 context · Reads images') },
    { value: 'old', label: 'GPT mini', group: 'OpenAI', disabled: true },
  ].map((option, index) => ({ ...option, leading: <BotAvatar size={20} label="" {...(index % 2 && { unknown: true })} /> }))
  // Takes the zones that the browser knows, which makes a list of hundreds. Only the label loses
  // its underscores: America/New_York reads "America/New York", while the value stays the
  // identifier that `zone` is compared with.
  const zones = Intl.supportedValuesOf('timeZone').map((value) => ({ value, label: value.replaceAll('_', ' ') }))
  return (
    <Exhibition>
      <Exhibit name="Combobox">
        <div style={{ width: 320 }}>
          <Combobox {...texts} id="model" label={say('模型', 'Model')} options={models} value={model} onValueChange={setModel} />
        </div>
        <div style={{ width: 320 }}>
          <AppSelect label={say('时区', 'Time zone')} options={zones} value={zone} change={setZone} />
        </div>
      </Exhibit>
      <Exhibit name="Combobox, other looks">
        {(['pill', 'badge', 'subtitle'] as const).map((variant) => (
          <Combobox
            key={variant}
            {...texts}
            id={`model-${variant}`}
            label={say('模型', 'Model')}
            hideLabel
            variant={variant}
            options={models}
            value={model}
            onValueChange={setModel}
          />
        ))}
        <Combobox
          {...texts}
          label={say('模型', 'Model')}
          hideLabel
          variant="pill"
          triggerIcon="settings"
          options={models}
          value={model}
          onValueChange={setModel}
        />
        <AppSelect label={say('模型', 'Model')} hideLabel options={models} value="" change={setModel} />
        <AppSelect label={say('模型', 'Model')} hideLabel options={models} value={model} change={setModel} disabled />
      </Exhibit>
      <Dates />
      <Exhibit name="PopupMenu">
        <PopupMenu label={say('更多', 'More')} icon="more">
          <MenuEntries />
        </PopupMenu>
        <PopupMenu label={say('诊断', 'Diagnostics')} icon="terminal" showLabel>
          <MenuEntries />
        </PopupMenu>
        <PopupMenu label={say('更多', 'More')} icon="more" disabled />
      </Exhibit>
    </Exhibition>
  )
}

/**
 * Keeps one value for each mode, since a day, a time and the two together are written differently.
 * The values are plain strings and not Date objects.
 */
function Dates() {
  const say = useWords()
  // Also shown by the disabled field at the end, which therefore follows the first one although it
  // can't be changed itself.
  const [date, setDate] = useState('2026-11-09')
  const [time, setTime] = useState('09:30')
  const [moment, setMoment] = useState('')
  return (
    <Exhibit name="DateField">
      <DateField id="date" label={say('日期', 'Date')} value={date} onValueChange={setDate} />
      <DateField id="time" mode="time" label={say('时间', 'Time')} value={time} onValueChange={setTime} />
      <DateField id="moment" mode="datetime" label={say('开始', 'Start')} value={moment} onValueChange={setMoment} tone="orange" appearance="tinted" />
      <DateField label={say('日期', 'Date')} value={date} onValueChange={setDate} disabled />
    </Exhibit>
  )
}
