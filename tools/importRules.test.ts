/*
 * Lays small files out in a temporary folder beside a copy of the project's lint settings, runs
 * oxlint there and compares the files it complains about with those it should. Apart from two
 * files that import each other, the imported files are never written, so what counts is where a
 * file lies and how its import is spelled.
 */
import { spawnSync } from 'node:child_process'
import { copyFileSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'

import { expect, it, onTestFinished } from 'vitest'

import { packageScript, root } from './run.ts'

/**
 * Keyed by the path that the text is written to. The last two import each other, and a complaint
 * is expected for both ends of that circle.
 */
const refused = {
  'platform/base/a.ts': `import '#contract/chat/message.ts'`,
  'platform/base/b.ts': `import '../../contract/chat/message.ts'`,
  'contract/chat/a.ts': `import 'node:fs'`,
  'contract/chat/b.ts': `import type { Store } from '#store/store.ts'\nexport type B = Store`,
  'store/runs/a.ts': `import '#main/log/logger.ts'`,
  'store/runs/b.ts': `import '#platform/models/prompt.ts'`,
  'main/owner/a.ts': `import '#store/runs/runsRepo.ts'`,
  'main/brain/engine/a.ts': `import '#platform/shell/window/window.ts'`,
  'main/brain/process/a.ts': `import '#store/store.ts'`,
  'renderer/kit/a.tsx': `import '../../main/log/logger.ts'`,
  'renderer/kit/b.tsx': `import '../base/rpc.ts'`,
  'renderer/kit/menu/a.tsx': `import '../../base/rpc.ts'`,
  'renderer/base/a.ts': `import '../common/useTask.ts'`,
  'renderer/base/startup/a.ts': `import '../../chat/ChatScreen.tsx'`,
  'renderer/common/a.ts': `import '../chat/ChatScreen.tsx'`,
  'renderer/chat/a.tsx': `import '../app/App.tsx'`,
  'bridges/main/a.ts': `import '#platform/shell/shell.ts'`,
  'store/base/one.ts': `import { two } from './two.ts'\nexport const one = () => two`,
  'store/base/two.ts': `import { one } from './one.ts'\nexport const two = () => one`,
}

/**
 * A complaint about one of these fails the test too. Their paths must differ from those above:
 * both tables are merged, and of a shared key only this text would be left.
 */
const taken = {
  'contract/chat/c.ts': `import '../tools/toolCall.ts'`,
  'store/runs/c.ts': `import '#contract/chat/message.ts'`,
  'main/brain/engine/c.ts': `import '#store/store.ts'`,
  'renderer/kit/c.tsx': `import '#contract/chat/message.ts'`,
  'renderer/kit/menu/c.tsx': `import '../Button.tsx'`,
  'renderer/base/startup/c.ts': `import '../../kit/Button.tsx'\nimport '../rpc.ts'`,
  'renderer/common/c.ts': `import '../base/startup/display.ts'\nimport '../kit/Button.tsx'`,
  'renderer/chat/c.tsx': `import '../common/useTask.ts'\nimport '../sidebar/SidebarView.tsx'`,
  'renderer/app/c.tsx': `import '../chat/ChatScreen.tsx'`,
  'bridges/main/c.ts': `import type { A } from '#platform/shell/bridge/types.ts'\nexport type C = A`,
}

it('lets imports run downwards only, and never in a circle', () => {
  const folder = mkdtempSync(join(tmpdir(), 'import-rules-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  copyFileSync(join(root, '.oxlintrc.json'), join(folder, '.oxlintrc.json'))
  for (const [file, text] of Object.entries({ ...refused, ...taken })) {
    mkdirSync(dirname(join(folder, file)), { recursive: true })
    writeFileSync(join(folder, file), `${text}\n`)
  }
  const { stdout } = spawnSync(process.execPath, [packageScript('oxlint', 'bin', 'oxlint'), '--format=unix'], { cwd: folder, encoding: 'utf8' })
  const complaints = stdout.split('\n').filter((line) => /no-restricted-imports|no-cycle/.test(line))
  // A line begins with the file's path and a colon, so `store/runs/a.ts:1:1: ...` gives
  // `store/runs/a.ts`. As sets, several complaints about one file count once, while a missing or
  // an extra file fails.
  expect(new Set(complaints.map((line) => line.split(':')[0]))).toEqual(new Set(Object.keys(refused)))
})
