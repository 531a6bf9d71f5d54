/*
 * Shows three shared components with sample data, each sample text given in Chinese and in
 * English. The three permission rows share one level, so a choice in one of them changes what the
 * others are given too. The level lives in this component's state alone and is 'ask' again
 * whenever the component is mounted anew.
 */
import { useState } from 'react'

import { Exhibit, Exhibition } from '../gallery/Exhibit.tsx'
import { useWords } from '../gallery/useWords.ts'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { ApprovalExplanation } from './ApprovalExplanation.tsx'
import { PermissionRow } from './PermissionRow.tsx'
import { TaskStatus } from './TaskStatus.tsx'

export function Approvals() {
  const say = useWords()
  const [level, setLevel] = useState<'never' | 'ask' | 'always'>('ask')
  const summary = say('需要你确认，因为这条命令会修改工作文件夹以外的文件。', 'You are asked because the command changes files outside the working folders.')
  const label = say('判断过程', 'How this was decided')
  // The last two steps have the same text, so a step's text alone does not tell it from the
  // others.
  const steps = [
    say('运行命令：每次询问', 'Run commands: ask each time'),
    say('这个网站已获允许', 'This website is allowed'),
    say('这个网站已获允许', 'This website is allowed'),
  ]
  // `as const` keeps each value a literal that fits the level's type; without it the values would
  // widen to string.
  const options = [
    { value: 'never', label: say('不允许', 'Never') },
    { value: 'ask', label: say('询问', 'Ask') },
    { value: 'always', label: say('允许', 'Always') },
  ] as const
  // Restoring sets 'ask', the level at which the first row stops counting as overridden. The other
  // two rows pass `overridden` outright and stay marked at any level.
  const row = { value: level, options, change: setLevel, restore: () => setLevel('ask') }
  return (
    <Exhibition>
      <Exhibit name="ApprovalExplanation">
        <ApprovalExplanation summary={summary} label={label} steps={steps} />
        <ApprovalExplanation summary="" label={label} steps={steps} />
        <ApprovalExplanation summary={summary} label={label} steps={steps} collapsedTitle={say('为什么询问', 'Why you are asked')} />
      </Exhibit>
      <Exhibit name="TaskStatus">
        <TaskStatus task={{ error: say('没有保存，请再试一次。', 'This was not saved. Try again.'), success: say('已保存', 'Saved') }} />
      </Exhibit>
      <Exhibit name="PermissionRow" wide>
        <div style={{ width: 640 }}>
          <SettingsSection title={say('权限', 'Permissions')}>
            <PermissionRow
              {...row}
              label={say('运行命令', 'Run commands')}
              note={say('在工作文件夹中', 'In the working folders')}
              icon={{ name: 'terminal', tone: 'ink' }}
              overridden={level !== 'ask'}
            />
            <PermissionRow {...row} label={say('浏览网页', 'Browse the web')} icon={{ name: 'globe', tone: 'blue' }} overridden />
            <PermissionRow {...row} label={say('读取文件', 'Read files')} icon={{ name: 'file', tone: 'teal' }} overridden disabled />
          </SettingsSection>
        </div>
      </Exhibit>
    </Exhibition>
  )
}
