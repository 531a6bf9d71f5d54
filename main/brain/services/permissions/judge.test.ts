/*
 * Pins down the verdict for a call, from what a tool wants to the decision and its reason. Each
 * row goes through `actsOf`, which turns the wants into acts by means of `places`, and then
 * through `judge`, which weighs them under `usual` with the row's changes. The helpers keep rows
 * short: some build wants, the others build changes to the circumstances. Since those changes are
 * merged one level deep, two that set the same key can't be combined in a row.
 */
import { expect, test } from 'vitest'

import { DEFAULT_LEVELS } from '#store/approvals/permissionsRepo.ts'

import type { Act, Circumstances } from './act.types.ts'
import { actsOf } from './acts.ts'
import { judge } from './judge.ts'
import { Places } from './places.ts'

/**
 * The folders overlap on purpose, to show which rule wins. `/project/fixed` is readonly within a
 * writable one, so writing there is denied. The Bot's own folder lies in the closed `/data`: its
 * attachments can be read, the database beside it can't. `.codex` is closed and an AI
 * configuration too, and gets a question instead of a denial. In the home `.bashrc` may not be
 * written at all, whereas an ordinary file there is asked about.
 */
const places = new Places(
  { primary: '/project', writable: ['/project'], readonly: ['/project/fixed', '/books'] },
  { own: ['/data/bots/me'], skills: '/data/bots/me/skills', aiConfig: ['/home/me/.codex'], closed: ['/data', '/home/me/.ssh', '/home/me/.codex'], unwritable: ['/home/me/.bashrc'] },
)
/**
 * The calm case: a working sandbox, an open network, no grants and no special mode. Rows with `{}`
 * therefore test the default levels themselves: `ls` runs at once, while `npm test` and a write in
 * the workplace ask.
 */
const usual: Circumstances = {
  settings: { levels: DEFAULT_LEVELS, network: { allowAll: true, domains: [] } }, sources: {}, grants: [], preauthorized: [], readableSites: new Set(),
  isolation: { available: true }, isPlanning: false, exceptions: { isStrict: false, commands: [], direct: [], writes: [], localServices: [], systemServices: [] }, onlyReads: false, autoApproves: false, isMainBot: false, maySearch: false, confirmsEverySend: false,
}
/**
 * Repeats the rest of the settings, as the key replaces them as a whole; without that the network
 * rules would be missing.
 */
const level = (levels: Partial<typeof DEFAULT_LEVELS>): Partial<Circumstances> => ({ settings: { ...usual.settings, levels: { ...DEFAULT_LEVELS, ...levels } } })
/**
 * The category counts as well as the scope: a grant for `/etc` under `list_dir` doesn't let
 * `read_file` read `/etc/hosts`.
 */
const grant = (category: Circumstances['grants'][number]['category'], scope: Circumstances['grants'][number]['scope']): Partial<Circumstances> => ({ grants: [{ category, scope }] })
/**
 * Closes the network but for these. A listed domain includes its subdomains, so `b.a.example`
 * passes with `a.example`, but `xa.example`, which merely ends alike, is denied.
 */
const sites = (domains: string[]): Partial<Circumstances> => ({ settings: { ...usual.settings, network: { allowAll: false, domains } } })

/**
 * `as const` keeps the literal types, without which these wouldn't fit the policy parameter of
 * `actsOf`.
 */
const reading = { category: 'read_file', operation: 'read' } as const
const writing = { category: 'write_file', operation: 'write' } as const
const running = { category: 'run_command', operation: 'run' } as const
const fetching = { category: 'web', operation: 'read' } as const
/**
 * A relative path is taken from the primary folder: `a` means `/project/a`.
 */
const file = (path: string) => ({ reads: [path] })
/**
 * Several paths make one call, and its strictest act decides. With a grant for `/project`, `a`
 * alone is allowed, but together with `/home/me/a` the call asks; with `.bashrc` in it, it is
 * denied.
 */
const change = (...writes: string[]) => ({ writes })
/**
 * `more` carries the working folder or the wish to leave the sandbox. With `cwd` at `/books` the
 * grant for `npm` in `/project` no longer fits. Leaving the sandbox is a question if it has
 * stopped the command before, and denied if it hasn't.
 */
const run = (line: string, more = {}) => ({ command: { line, ...more } })
/**
 * A private address asks even under a `web_read` grant and automatic approval, as that grant
 * covers public sites only.
 */
const visit = (url: string) => ({ urls: [url] })
/**
 * The addresses are those the search would contact. With `maySearch` even a private one is
 * allowed, being the configured endpoint; a closed network or the level "never" still denies it.
 */
const search = (...urls: string[]) => ({ search: { query: 'tide', urls } })
/**
 * Covers ordinary files in the workplace, but neither `AGENTS.md`, which asks each time, nor
 * anything outside.
 */
const work = grant('write_file', { kind: 'workplace', root: '/project' })
/**
 * Lets the program run, not all that the line does: `npm test > /home/me/log` still asks, because
 * of the file it writes.
 */
const npm = grant('run_command', { kind: 'programs', programs: ['npm'], root: '/project' })
/**
 * Turns the usual question into "yolo". Denials stay, and so do questions about dangerous
 * commands, paid images, places outside the workplace and security settings.
 */
const auto = { autoApproves: true }

/**
 * Shared by all exception entries, so that no row tells them apart by age.
 */
const createdAt = 0
/**
 * Exceptions are narrow. One that lets `cp` write to `/opt` doesn't help `mv`, and one for
 * `localhost:80` doesn't open port 81. `npm publish` as an outside command also matches with
 * `--dry-run` added, but not when `; rm a` follows.
 */
const outside = (exceptions: Partial<Circumstances['exceptions']>): Partial<Circumstances> => ({ exceptions: { ...usual.exceptions, ...exceptions } })

// Read a row as policy, wants, changed circumstances and the expected decision with its reason.
// Many rows set a permissive circumstance against a stricter rule, to fix which one wins: planning
// denies a write on "always" yet lets `ls` run, and a command that can't be fully analyzed asks
// despite its grant. Without a sandbox even `ls` asks under automatic approval; with the Windows
// consent it runs, though the level "always" alone isn't enough for that. Change an expectation
// only if the rule itself is meant to change.
test.each<[Parameters<typeof actsOf>[0], Parameters<typeof actsOf>[1], Partial<Circumstances>, string]>([
  [reading, file('a'), {}, 'allow inside_workplace'],
  [reading, file('/books/a'), {}, 'allow inside_workplace'],
  [reading, file('a'), level({ read_file: 'ask' }), 'ask confirmation_required'],
  [reading, file('a'), level({ read_file: 'never' }), 'deny permission_never'],
  [reading, file('/data/bots/me/attachments/a'), level({ read_file: 'ask' }), 'allow bot_attachment'],
  [reading, file('/etc/hosts'), {}, 'ask outside_workplace'],
  [reading, file('/etc/hosts'), auto, 'ask outside_workplace'],
  [reading, file('/etc/hosts'), grant('read_file', { kind: 'folder', path: '/etc' }), 'allow grant_matched'],
  [reading, file('/etc/hosts'), grant('list_dir', { kind: 'folder', path: '/etc' }), 'ask outside_workplace'],
  [reading, file('/home/me/.ssh/id'), grant('read_file', { kind: 'folder', path: '/home/me' }), 'deny protected_path'],
  [reading, file('/home/me/.codex/auth'), level({ read_ai_config: 'always' }), 'ask read_ai_config_once'],
  [reading, file('/data/veskbot.db'), {}, 'deny protected_path'],

  [running, run('docker ps'), auto, 'deny docker_permission_required'],
  [running, run('docker ps', { outside: { wasStopped: true } }), {}, 'ask outside_sandbox_once'],
  [running, run('npm publish', { outside: { wasStopped: true } }), {}, 'ask outside_sandbox_once'],
  [running, run('npm publish', { outside: { wasStopped: false } }), auto, 'deny outside_sandbox_no_block'],
  [running, run('npm publish', { outside: { wasStopped: true } }), outside({ isStrict: true }), 'deny outside_sandbox_strict'],
  [running, run('cat /home/me/.ssh/id', { outside: { wasStopped: true } }), {}, 'deny protected_path'],
  [running, run('npm publish --dry-run'), outside({ commands: ['npm publish'] }), 'ask sandbox_outside_command'],
  [running, run('gh release list', { outside: { wasStopped: true } }), outside({ direct: [{ pattern: 'gh release list', folder: '/project', source: 'user', createdAt }] }), 'allow grant_matched'],
  [running, run('gh release list'), outside({ isStrict: true, direct: [{ pattern: 'gh release list', folder: '/project', source: 'user', createdAt }] }), 'ask confirmation_required'],
  [running, run('gh release delete'), outside({ direct: [{ pattern: 'gh release list', folder: '/project', source: 'user', createdAt }] }), 'ask confirmation_required'],
  [running, run('cp a /opt/a'), { ...level({ run_command: 'always' }), ...outside({ writes: [{ program: 'cp', folder: '/project', path: '/opt', createdAt }] }) }, 'allow sandboxed_command'],
  [running, run('mv a /opt/a'), { ...level({ run_command: 'always' }), ...outside({ writes: [{ program: 'cp', folder: '/project', path: '/opt', createdAt }] }) }, 'ask outside_workplace_write'],
  [running, run('curl http://localhost:80/'), level({ run_command: 'always' }), 'ask local_service_once'],
  [running, run('curl http://localhost:80/'), { ...level({ run_command: 'always' }), ...outside({ localServices: [{ program: 'curl', folder: '/project', target: 'localhost:80', createdAt }] }) }, 'allow sandboxed_command'],
  [running, run('curl http://localhost:81/'), { ...level({ run_command: 'always' }), ...outside({ localServices: [{ program: 'curl', folder: '/project', target: 'localhost:80', createdAt }] }) }, 'ask local_service_once'],
  [running, run('npm publish; rm a'), outside({ commands: ['npm publish'] }), 'ask confirmation_required'],

  [writing, change('a'), {}, 'ask confirmation_required'],
  [writing, change('a'), level({ write_file: 'always' }), 'allow inside_workplace'],
  [writing, change('a'), work, 'allow grant_matched'],
  [writing, change('a'), auto, 'allow yolo'],
  [writing, change('a'), { isPlanning: true, ...level({ write_file: 'always' }) }, 'deny plan_readonly'],
  [writing, change('AGENTS.md'), { ...auto, ...work }, 'ask project_notes_confirmation'],
  [writing, change('fixed/a'), auto, 'deny readonly_workplace'],
  [writing, change('.git/hooks/pre-commit'), auto, 'deny protected_path'],
  [writing, change('/home/me/a'), { ...auto, ...work, ...level({ write_file: 'always' }) }, 'ask outside_workplace_write'],
  [writing, change('a', '/home/me/a'), work, 'ask outside_workplace_write'],
  [writing, change('a', '/home/me/.bashrc'), {}, 'deny protected_path'],

  [running, run('ls'), {}, 'allow readonly_command'],
  [running, run('ls'), { isPlanning: true }, 'allow readonly_command'],
  [running, run('ls'), level({ run_command: 'never' }), 'deny permission_never'],
  [running, run('cat a'), level({ read_file: 'ask' }), 'ask confirmation_required'],
  [running, run('echo > a'), level({ run_command: 'always', write_file: 'never' }), 'deny permission_never'],
  [running, run('ls'), { isolation: { available: false }, ...auto, ...level({ run_command: 'always' }) }, 'ask isolation_unavailable'],
  [running, run('ls'), { isolation: { available: false, windowsYoloConsent: true }, ...level({ run_command: 'always' }) }, 'ask windows_unisolated'],
  [running, run('ls'), { isolation: { available: false, windowsYoloConsent: true }, ...auto }, 'allow yolo'],
  [running, run('npm test'), {}, 'ask confirmation_required'],
  [running, run('npm test'), { isPlanning: true }, 'deny plan_readonly'],
  [running, run('npm test'), npm, 'allow grant_matched'],
  [running, run('npm test && make'), npm, 'ask confirmation_required'],
  [running, run('npm test', { cwd: '/books' }), npm, 'ask confirmation_required'],
  [running, run('npm test > /home/me/log'), npm, 'ask outside_workplace_write'],
  [running, run('source env && npm test'), { ...npm, ...level({ run_command: 'always' }) }, 'ask incomplete_analysis'],
  [running, run('git push -f'), { ...auto, ...level({ run_command: 'always', web: 'always' }) }, 'ask dangerous_operation'],
  [running, run('rm -rf /project'), auto, 'ask dangerous_operation'],
  [running, run('sudo ls'), auto, 'deny privilege_escalation_denied'],
  [running, run('cat /home/me/.ssh/id'), auto, 'deny protected_path'],
  [running, run('cat /home/me/a'), {}, 'ask outside_workplace'],
  [running, run('curl https://a.example'), { ...level({ run_command: 'always' }) }, 'ask confirmation_required'],
  [running, run('curl https://a.example'), { ...level({ run_command: 'always', web: 'always' }) }, 'allow sandboxed_command'],
  [running, run('curl https://a.example'), { ...auto, ...sites(['b.example']) }, 'deny domain_not_allowed'],

  [fetching, visit('https://a.example/x'), {}, 'ask confirmation_required'],
  [fetching, visit('https://a.example/x'), grant('web', { kind: 'web_read' }), 'allow grant_matched'],
  [fetching, visit('https://www.a.example/x'), grant('web', { kind: 'domain', domain: 'a.example' }), 'allow grant_matched'],
  [fetching, visit('https://b.a.example/x'), grant('web', { kind: 'domain', domain: 'a.example' }), 'ask confirmation_required'],
  [fetching, visit('https://a.example/x'), { readableSites: new Set(['a.example']) }, 'allow conversation_web_read'],
  [fetching, visit('https://b.a.example/x'), { ...sites(['a.example']), ...auto }, 'allow yolo'],
  [fetching, visit('https://xa.example/x'), { ...sites(['a.example']), ...auto }, 'deny domain_not_allowed'],
  [fetching, visit('http://192.168.1.1'), { ...auto, ...grant('web', { kind: 'web_read' }) }, 'ask private_network_confirmation'],
  [fetching, search('https://a.example/x'), {}, 'ask confirmation_required'],
  [fetching, search('https://a.example/x', 'http://192.168.1.1'), { maySearch: true }, 'allow configured_search_endpoint'],
  [fetching, search('https://a.example/x'), { maySearch: true, ...sites(['b.example']) }, 'deny domain_not_allowed'],
  [fetching, search('https://a.example/x'), { maySearch: true, ...level({ web: 'never' }) }, 'deny permission_never'],
  [{ category: 'web', operation: 'generate' }, { paidModel: { provider: 'a', id: 'b' } }, grant('web', { kind: 'paid_image', provider: 'a', model: 'b' }), 'allow grant_matched'],
  [{ category: 'web', operation: 'generate' }, { paidModel: { provider: 'a', id: 'c' } }, { ...auto, ...grant('web', { kind: 'paid_image', provider: 'a', model: 'b' }) }, 'ask paid_generation_confirmation'],

  [{ category: 'work_dispatch', operation: 'send' }, {}, level({ work_dispatch: 'always' }), 'deny vesk_manager_main_only'],
  [{ category: 'work_dispatch', operation: 'send' }, {}, { ...level({ work_dispatch: 'always' }), isMainBot: true }, 'allow permission_level'],
  [{ category: 'settings_change', operation: 'set' }, {}, { ...level({ settings_change: 'always' }), ...auto, isMainBot: true }, 'ask settings_security_confirm'],
  [{ category: 'send_out', operation: 'send' }, {}, { ...level({ send_out: 'always' }), confirmsEverySend: true }, 'ask confirmation_required'],
])('%j that wants %j, with %j: %s', async (policy, wants, around, expected) => {
  // The home is given here as well, so that no row depends on the computer that runs the test.
  const acts: readonly Act[] = await actsOf(policy, wants, places, { sshPlaces: () => ({ home: '/home/me', workplaces: [] }) })
  // A shallow merge: `settings`, `grants` or `exceptions` of a row replace the usual ones
  // entirely.
  const { decision, reason, explanation } = judge(acts, { ...usual, ...around })
  // Both in one string, as a right decision for the wrong reason is a failure too.
  expect(`${decision} ${reason}`).toBe(expected)
  // The reason must also be one of the explained steps; there may be others beside it, hence
  // `some`.
  expect(explanation.some(({ code }) => code === reason)).toBe(true)
})
