/*
 * Shows the kit's basic controls in their variants and states, and on a second page its icons.
 * Most of the exhibits are fixed markup; switches, segmented controls and tabs need a value that
 * changes, so they live in small components with state of their own. A click there redraws that
 * one exhibit and not the whole page.
 */
import { useState } from 'react'

import { Button, IconButton } from '../kit/Button.tsx'
import { Chip } from '../kit/Chip.tsx'
import { CloseButton } from '../kit/CloseButton.tsx'
import { Icon, type IconName } from '../kit/Icon.tsx'
import { IconTile } from '../kit/IconTile.tsx'
import { outlines } from '../kit/outlines.ts'
import { PageHeading } from '../kit/PageHeading.tsx'
import { accentTone } from '../kit/pageTone.ts'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import { StatusDot } from '../kit/StatusDot.tsx'
import { Switch } from '../kit/Switch.tsx'
import { Tabs } from '../kit/Tabs.tsx'
import { TextArea } from '../kit/TextArea.tsx'
import { TextField } from '../kit/TextField.tsx'
import { avatarColors } from '../kit/tones.ts'
import { Exhibit, Exhibition } from './Exhibit.tsx'
import { useWords } from './useWords.ts'

/**
 * Exporting a component from this file makes it a page of the gallery, and the tests then open it
 * in both themes. Switches and Choices are therefore left unexported: they are parts of this page
 * and not pages themselves.
 */
export function Controls() {
  const say = useWords()
  return (
    <Exhibition>
      <Exhibit name="Button">
        <Button>{say('保存', 'Save')}</Button>
        <Button variant="secondary">{say('取消', 'Cancel')}</Button>
        <Button variant="ghost">{say('稍后', 'Later')}</Button>
        <Button variant="pill">
          <Icon name="plus" size={16} />
          {say('新建', 'New')}
        </Button>
        <IconButton variant="circle" label={say('发送', 'Send')}>
          <Icon name="send" strokeWidth={2.2} />
        </IconButton>
      </Exhibit>
      <Exhibit name="Button that deletes">
        <Button danger>{say('删除', 'Delete')}</Button>
        <Button danger variant="secondary">{say('删除', 'Delete')}</Button>
        <Button danger variant="ghost">{say('删除', 'Delete')}</Button>
      </Exhibit>
      <Exhibit name="Button, loading and disabled">
        <Button loading>{say('正在保存', 'Saving')}</Button>
        <Button disabled>{say('保存', 'Save')}</Button>
        <Button variant="secondary" disabled>{say('取消', 'Cancel')}</Button>
        <IconButton label={say('更多', 'More')}>
          <Icon name="more" />
        </IconButton>
        <IconButton variant="ghost" label={say('搜索', 'Search')}>
          <Icon name="search" />
        </IconButton>
        <CloseButton label={say('关闭', 'Close')} />
      </Exhibit>
      <Exhibit name="TextField">
        <TextField label={say('名称', 'Name')} defaultValue={say('研究助手', 'Research assistant')} />
        <TextArea label={say('说明', 'Instructions')} rows={3} placeholder={say('它应该怎么做', 'What it should do')} />
      </Exhibit>
      <Exhibit name="TextField, described and wrong">
        <TextField
          label={say('地址', 'Address')}
          defaultValue="example"
          description={say('公司内部或你自己的服务地址', 'An address of your company or your own')}
          error={say('请输入完整的地址。', 'Enter a full address.')}
        />
        <TextField label={say('名称', 'Name')} disabled value="Vesk" />
      </Exhibit>
      <Switches />
      <Choices />
      <Exhibit name="Chip">
        {(['neutral', 'ok', 'warn', 'danger', ...avatarColors] as const).map((tone) => <Chip key={tone} tone={tone}>{tone}</Chip>)}
      </Exhibit>
      <Exhibit name="StatusDot">
        {(['queued', 'running', 'waiting', 'done', 'failed', 'stopped'] as const).map((state) => (
          <span key={state} style={{ display: 'inline-flex', alignItems: 'center', gap: 8 }}>
            <StatusDot state={state} />
            {state}
          </span>
        ))}
      </Exhibit>
      <Exhibit name="IconTile">
        {(['sm', 'md', 'lg'] as const).map((size) => <IconTile key={size} size={size} icon="folder" tone="blue" />)}
        {([...avatarColors, 'red', 'neutral'] as const).map((tone) => <IconTile key={tone} size="lg" icon="bolt" tone={tone} />)}
        <IconTile size="lg" brand="deepseek" tone="blue" />
      </Exhibit>
      <Exhibit name="PageHeading">
        <PageHeading icon="clock" tone="orange">{say('例行任务', 'Routines')}</PageHeading>
      </Exhibit>
    </Exhibition>
  )
}

/**
 * The same switch is repeated inside spans that carry an accent tone, which shows that the colour
 * comes from the region around it and not from a property of the switch.
 */
function Switches() {
  const say = useWords()
  // One value drives the exhibit. Notifications shows it and the first Sound switch shows its
  // opposite, so there is an on and an off switch side by side at any time: turning Sound on turns
  // Notifications off, in the toned regions too. The disabled switch is fixed at on and ignores
  // this value.
  const [on, setOn] = useState(true)
  return (
    <Exhibit name="Switch, also in toned regions">
      <Switch label={say('通知', 'Notifications')} checked={on} onCheckedChange={setOn} />
      <Switch label={say('声音', 'Sound')} checked={!on} onCheckedChange={() => setOn(!on)} />
      <Switch label={say('声音', 'Sound')} checked disabled onCheckedChange={() => {}} />
      {(['blue', 'teal', 'orange'] as const).map((tone) => (
        <span key={tone} style={{ ...accentTone(tone), display: 'flex' }}>
          <Switch label={say('通知', 'Notifications')} checked={on} onCheckedChange={setOn} />
        </span>
      ))}
    </Exhibit>
  )
}

/**
 * Holds the choices for the segmented controls and the tabs, which are controlled: they show the
 * value they are given, so without this state a click would change nothing.
 */
function Choices() {
  const say = useWords()
  // Shared by the plain and the toned control, so choosing Day in one moves both. The third
  // control is given `undefined` to show the state in which nothing is chosen yet; it is disabled
  // as well, so it stays that way.
  const [view, setView] = useState<'day' | 'week' | 'month'>('week')
  // `as const` keeps each value as a literal type. Without it they would widen to `string`, and
  // `setView`, which takes only the three names, would no longer fit. The array is rebuilt on each
  // render so that its labels follow the language.
  const options = [
    { value: 'day', label: say('日', 'Day') },
    { value: 'week', label: say('周', 'Week') },
    { value: 'month', label: say('月', 'Month') },
  ] as const
  // The two tab values must match this union. The counts beside them are fixed samples and do not
  // depend on the tab that is chosen.
  const [tab, setTab] = useState<'all' | 'on'>('all')
  return (
    <Exhibit name="SegmentedControl and Tabs">
      <SegmentedControl label={say('视图', 'View')} options={options} value={view} onValueChange={setView} />
      <span style={accentTone('teal')}>
        <SegmentedControl label={say('视图', 'View')} options={options} value={view} onValueChange={setView} />
      </span>
      <SegmentedControl label={say('视图', 'View')} options={options} value={undefined} onValueChange={setView} disabled />
      <Tabs
        label={say('连接', 'Connections')}
        tabs={[{ value: 'all', label: say('全部', 'All'), count: 24 }, { value: 'on', label: say('已连接', 'Connected'), count: 3 }]}
        value={tab}
        onValueChange={setTab}
      />
    </Exhibit>
  )
}

/**
 * Lists the icons from the keys of `outlines`, so a newly drawn one appears here by itself.
 * `Object.keys` is typed as plain strings, which is why the names are cast back to IconName before
 * they are given to Icon. The name under each icon is kept on one line, even where it is wider
 * than the figure's 88 pixels.
 */
export function Icons() {
  return (
    <Exhibition>
      <Exhibit name="Icon" wide>
        {(Object.keys(outlines) as IconName[]).map((name) => (
          <figure key={name} style={{ display: 'grid', justifyItems: 'center', gap: 8, width: 88, margin: '8px 0' }}>
            <Icon name={name} size={24} />
            <figcaption style={{ font: 'var(--type-caption)', whiteSpace: 'nowrap' }}>{name}</figcaption>
          </figure>
        ))}
      </Exhibit>
    </Exhibition>
  )
}
