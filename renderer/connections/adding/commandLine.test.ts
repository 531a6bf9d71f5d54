import { expect, test } from 'vitest'

import { parseCommand, pasteTarget, remoteUrl } from './commandLine.ts'

test.each([
  ['```bash\nnpx -y @scope/files-server@latest /data\n```', ['files-server', 'npx', '-y', '@scope/files-server@latest', '/data']],
  ['uv tool run fetch-tool', ['fetch-tool', 'uv', 'tool', 'run', 'fetch-tool']],
  ['pnpm dlx -s tool-x', ['tool-x', 'pnpm', 'dlx', '-s', 'tool-x']],
  ['pnpm start', ['pnpm', 'pnpm', 'start']],
  [String.raw`C:\Tools\Server.EXE --port 3`, ['Server', String.raw`C:\Tools\Server.EXE`, '--port', '3']],
  ['claude mcp add notes -- ./notes-server --stdio', ['notes', './notes-server', '--stdio']],
  [String.raw`run "a | b; \"c\"" 'd\e' f\ g ""`, ['run', 'run', 'a | b; "c"', String.raw`d\e`, 'f g', '']],
])('%s is understood', (line, [name, command, ...args]) => expect(parseCommand(pasteTarget(line))).toEqual({ name, command, args }))

test.each(['a | b', 'a && b', 'a; b', 'a > b', 'a "`b`"', 'a "$(b)"', 'a "b', '"" b', 'a\nb', 'codex mcp add -x -- ./a', 'claude mcp list'])('%s is refused', (line) =>
  expect(parseCommand(line)).toBeUndefined())

test('an address is taken without a name in it', () =>
  expect(['https://example.com/mcp', 'HTTP://example.com', 'https://me:pass@example.com', 'ftp://example.com'].map((text) => remoteUrl(text)?.href)).toEqual([
    'https://example.com/mcp', 'http://example.com/', undefined, undefined,
  ]))
