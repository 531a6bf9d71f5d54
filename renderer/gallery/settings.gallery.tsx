/*
 * Renders one long sample settings page out of the kit's settings parts, so that their variants
 * can be seen side by side: rows with and without icons, a stacked row, link rows, status and
 * error lines, an empty state and a fold. The texts are fixed samples that go through `say`, which
 * picks Chinese or English. Three pieces of local state feed the controls, and their setters are
 * the only thing a control here changes. The buttons and link rows get no handlers, and nothing is
 * loaded or stored.
 */
import { useState } from 'react'

import { Button } from '../kit/Button.tsx'
import { Chip } from '../kit/Chip.tsx'
import { AppSelect } from '../kit/combobox/AppSelect.tsx'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import { SettingsEmpty } from '../kit/settings/SettingsEmpty.tsx'
import { SettingsFold } from '../kit/settings/SettingsFold.tsx'
import { SettingsHero } from '../kit/settings/SettingsHero.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsLinkRow } from '../kit/settings/SettingsLinkRow.tsx'
import { SettingsBack, SettingsPage } from '../kit/settings/SettingsPage.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { Switch } from '../kit/Switch.tsx'
import { TextField } from '../kit/TextField.tsx'
import styles from './settings.module.css'
import { useWords } from './useWords.ts'

/**
 * Takes no props, so it can be mounted on its own as long as `useWords` finds its language. The
 * status line and the alert line are always drawn: neither depends on the state below, so flipping
 * a switch does not make them come or go.
 */
export function SettingsRows() {
  // Both wordings are passed at the place of use and picked during render. With the language 'zh'
  // `say('停止', 'Stop')` gives the first, with any other language the second.
  const say = useWords()
  // Shared by two switches that show opposite values. The login switch shows `on`, while the one
  // for detailed logs in the fold shows `!on`: at the start the first is on and the second off,
  // and flipping either one flips both.
  const [on, setOn] = useState(true)
  // Has to equal the `value` of one of the options given to the select, here 'shanghai' or
  // 'berlin'; the labels are translated, the values are not.
  const [zone, setZone] = useState('shanghai')
  // The union is spelled out because `useState('ask')` alone would infer `string`, which is wider
  // than the two values the segmented control offers. A third option needs its value added here
  // too.
  const [level, setLevel] = useState<'ask' | 'allow'>('ask')
  return (
    <main className={styles['scroller']}>
      <SettingsPage className={styles['page']}>
        <SettingsBack label={say('通用', 'General')} />
        <SettingsHero
          icon="moon"
          caption={say('后台服务', 'Background service')}
          title={say('正在运行', 'Running')}
          note={say('窗口关闭后，例行任务仍会继续。', 'Routines go on when the window is closed.')}
        >
          <Button variant="secondary">{say('停止', 'Stop')}</Button>
        </SettingsHero>
        <SettingsSection title={say('启动', 'Start')}>
          <SettingsRow
            label={say('登录时启动', 'Start when I log in')}
            note={say('例行任务可以按时执行。', 'So that routines run on time.')}
            info={say('Vesk Bot 会在后台启动，不会打开窗口。', 'Vesk Bot starts in the background and opens no window.')}
          >
            <Switch label={say('登录时启动', 'Start when I log in')} checked={on} onCheckedChange={setOn} />
          </SettingsRow>
          <SettingsRow icon="globe" tone="teal" label={say('时区', 'Time zone')} dot="ok">
            <AppSelect
              label={say('时区', 'Time zone')}
              hideLabel
              variant="pill"
              value={zone}
              change={setZone}
              options={[{ value: 'shanghai', label: say('上海', 'Shanghai') }, { value: 'berlin', label: say('柏林', 'Berlin') }]}
            />
          </SettingsRow>
          <SettingsLine tone="ok" role="status">{say('下次启动时生效。', 'Takes effect at the next start.')}</SettingsLine>
        </SettingsSection>
        <SettingsSection title={say('权限', 'Permissions')} action={<Button variant="ghost">{say('全部恢复', 'Reset all')}</Button>}>
          <SettingsRow icon="terminal" tone="ink" label={say('运行命令', 'Run commands')} note={say('在工作文件夹中', 'In the working folder')}>
            <SegmentedControl
              label={say('运行命令', 'Run commands')}
              options={[{ value: 'ask', label: say('询问', 'Ask') }, { value: 'allow', label: say('允许', 'Allow') }]}
              value={level}
              onValueChange={setLevel}
            />
          </SettingsRow>
          <SettingsRow stacked icon="server" tone="violet" label={say('代理', 'Proxy')}>
            <TextField label={say('代理', 'Proxy')} hideLabel placeholder="http://127.0.0.1:8080" />
          </SettingsRow>
          <SettingsLinkRow
            icon="key"
            tone="amber"
            label={say('已保存的密码', 'Saved passwords')}
            note={say('Bot 可以用来登录网站', 'Bots can use them to sign in')}
            trailing={<Chip>12</Chip>}
          />
          <SettingsLinkRow icon="shield" tone="green" label={say('安全', 'Security')} disabled />
          <SettingsLine tone="danger" role="alert" action={<Button variant="ghost">{say('重试', 'Try again')}</Button>}>
            {say('没有保存，请再试一次。', 'This was not saved. Try again.')}
          </SettingsLine>
        </SettingsSection>
        <SettingsSection title={say('知识', 'Knowledge')}>
          <SettingsEmpty
            icon="bulb"
            title={say('还没有知识', 'Nothing here yet')}
            body={say('添加文件夹或笔记，Bot 就能查阅其中的内容。', 'Add a folder or notes, and Bots can look things up in them.')}
            action={<Button variant="secondary">{say('添加', 'Add')}</Button>}
          />
        </SettingsSection>
        <SettingsFold icon="network" tone="blue" title={say('高级', 'Advanced')} summary={say('代理和日志', 'Proxy and logs')}>
          <SettingsRow label={say('详细日志', 'Detailed logs')}>
            <Switch label={say('详细日志', 'Detailed logs')} checked={!on} onCheckedChange={() => setOn(!on)} />
          </SettingsRow>
        </SettingsFold>
      </SettingsPage>
    </main>
  )
}
