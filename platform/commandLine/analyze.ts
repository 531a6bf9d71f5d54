/*
 * Parses a shell command, walks its syntax tree and collects in one shared Findings which programs
 * it starts and which files it touches. A Scope of possible folders and known variables goes into
 * each step of the walk, and the one that comes back holds for what follows. Programs end up in
 * `start`, which passes them to `judge` with callbacks that lead back here for touched files,
 * started programs and texts that are command lines themselves. Those texts wait until the tree is
 * released and are then walked one level deeper. The result is drawn up last, because its warnings
 * depend on everything collected.
 */
import type { CommandAnalysis, Invocation } from './analysis.types.ts'
import { Findings } from './findings.ts'
import { judge } from './judge.ts'
import { parse, type SyntaxNode } from './parse.ts'
import { assigned, changedFolder, either, resolvePath, type Scope } from './scope.ts'
import { type Word, wordOf } from './word.ts'

export { type CommandAnalysis, type CommandWarning, DANGERS, type Invocation } from './analysis.types.ts'

export interface CommandPlace {
  readonly cwd: string
  /**
   * Serves as the value of HOME, which is where a bare `cd` leads unless the command has assigned
   * another one.
   */
  readonly home: string
}

/**
 * Counted in UTF-16 units and applied to nested texts too. A text of exactly this length is still
 * parsed.
 */
const MAX_LENGTH = 32_768
/** Commands within commands, such as those of `sh -c`. */
const MAX_DEPTH = 8

/**
 * Finds out what a shell command starts and touches. It errs on the side of too much: what may happen counts, and what
 * can't be understood makes the analysis incomplete. It decides what people are asked; it confines nothing.
 */
export async function analyzeCommand(command: string, { cwd, home }: CommandPlace): Promise<CommandAnalysis> {
  const findings = new Findings()
  const scope: Scope = { folders: [cwd], variables: new Map([['HOME', home], ['PWD', cwd]]) }
  const root = await walkText(command, scope, findings, 0)
  // `result()` has to wait for the walk, nested texts included, since it turns the collected flags
  // into warnings and `readonly`.
  return { ...findings.result(), ...root }
}

/**
 * Nested texts share the findings, so only those carry over from deeper calls; the literal form is
 * worked out for the outermost text alone.
 */
async function walkText(command: string, scope: Scope, findings: Findings, depth: number): Promise<Partial<CommandAnalysis>> {
  // Shells and the grammar don't agree on what other control characters part.
  // eslint-disable-next-line no-control-regex
  if (command.length > MAX_LENGTH || depth > MAX_DEPTH || /[\0-\x08\v-\x1F\x7F]/.test(command)) {
    // Tab and newline get past the test, a carriage return doesn't. The outermost text has depth
    // 0, so nesting is followed down to depth 8 and a text at depth 9 ends here, with earlier
    // findings kept.
    findings.isIncomplete = true
    return {}
  }
  const tree = await parse(command)
  // A tree with errors is still walked for what can be found in it, but the result no longer
  // counts as complete.
  if (!tree || tree.root.hasError) findings.isIncomplete = true
  if (!tree) return {}
  const nested: { text: string; scope: Scope }[] = []
  // Nested texts are only noted during the walk, each with the scope that held at its place, so
  // that no second tree is open beside this one.
  const walker = new Walker(findings, (text, inner) => nested.push({ text, scope: inner }))
  walker.walk(tree.root, scope)
  const whole = depth === 0 && !tree.root.hasError ? literalOf(tree.root, scope) : {}
  // `literalOf` reads nodes of the tree, so it has to be done before this.
  tree.dispose()
  for (const { text, scope: inner } of nested) await walkText(text, inner, findings, depth + 1)
  return whole
}

class Walker {
  readonly #findings: Findings
  readonly #nest: (text: string, scope: Scope) => void

  constructor(findings: Findings, nest: (text: string, scope: Scope) => void) {
    this.#findings = findings
    this.#nest = nest
  }

  /** Gives what is known after the node has run. */
  walk(node: SyntaxNode, scope: Scope): Scope {
    switch (node.type) {
      case 'comment':
        return scope
      case 'command':
        return this.#command(node, scope, [])
      case 'redirected_statement':
        return this.#redirected(node, scope)
      case 'variable_assignment':
        return this.#assignment(node, scope)
      case 'declaration_command':
      case 'variable_assignments':
        // Each assignment sees the ones to its left: in `export A=1 B=$A`, B becomes 1.
        return node.namedChildren.reduce((now, child) => this.walk(child, now), scope)
      case 'list':
        return this.#list(node, scope)
      case 'pipeline':
        return this.#pipeline(node, scope)
      case 'subshell':
      case 'command_substitution':
      case 'process_substitution':
        // What was found inside stays in the findings, but the scope is dropped: a `cd` or an
        // assignment in there ends with the subshell.
        this.#sequence(node, scope)
        return scope
      case 'function_definition':
        // The name is added before the body is walked, so a function that calls itself isn't
        // listed as a program.
        this.#findings.functions.add(node.childForFieldName('name')?.text ?? '')
        // It may be called from anywhere, after anything.
        this.#sequence(node, { folders: undefined, variables: new Map() })
        return scope
      case 'for_statement':
      case 'c_style_for_statement':
      case 'while_statement':
        return this.#loop(node, scope)
      case 'if_statement':
      case 'elif_clause':
      case 'else_clause':
      case 'case_statement':
      case 'case_item':
        // Branches are walked one after another, each starting from what the ones before may have
        // left. The scope from before is joined in because perhaps none of them runs.
        return either(scope, this.#sequence(node, scope))
      case 'negated_command':
      case 'program':
      case 'compound_statement':
      case 'do_group':
        return this.#sequence(node, scope)
      default:
        // Words and tests: only what they start matters.
        for (const child of node.namedChildren) this.walk(child, scope)
        return scope
    }
  }

  /**
   * In `cd a; ls b`, the folders after `cd` are joined with those before it, so `b` is looked for
   * both in the starting folder and in `a`. Variables are taken over as the last step left them.
   */
  #sequence(node: SyntaxNode, scope: Scope): Scope {
    let now = scope
    for (const child of node.children) {
      if (child.type === '&') this.#findings.warnings.add('command_background_confirmation')
      if (!child.isNamed) continue
      const after = this.walk(child, now)
      // A change of folder may have failed, and the next command runs all the same.
      now = after.folders === now.folders ? after : { ...after, folders: either(now, after).folders }
    }
    return now
  }

  #list(node: SyntaxNode, scope: Scope): Scope {
    const [left, right] = node.namedChildren.filter((child) => child.type !== 'comment')
    if (!left || !right) return this.#sequence(node, scope)
    const after = this.walk(left, scope)
    // The right side runs only if the left succeeded, so in `cd a && rm b` the change of folder is
    // taken as done and only `a/b` is deleted.
    if (node.children.some((child) => child.type === '&&')) return this.walk(right, after)
    // For `||` the left side may have done its work or not, and the right side may not run at all,
    // so each outcome is joined in.
    const between = either(scope, after)
    return either(between, this.walk(right, between))
  }

  #pipeline(node: SyntaxNode, scope: Scope): Scope {
    // Programs are marked by their position in `commands`. In `ls; cat a | grep b`, `ls` is at 0,
    // so `first` is 1 and the positions 1 and 2 are marked. Programs started by a part of the
    // pipeline are marked with it.
    const first = this.#findings.commands.length
    for (const child of node.namedChildren) this.walk(child, scope)
    for (let index = first; index < this.#findings.commands.length; index++) this.#findings.piped.add(index)
    return scope
  }

  #loop(node: SyntaxNode, scope: Scope): Scope {
    // What a round leaves behind is there in the next.
    const names = node.descendantsOfType('variable_name').filter((name) => !name?.parent?.type.endsWith('expansion'))
    // One `cd` anywhere in the loop makes the folder unknown from its first command on, since a
    // second round may begin elsewhere than the first.
    const movesAbout = node.descendantsOfType('command_name').some((name) => /^(?:cd|pushd|popd)$/.test(name?.text ?? ''))
    // Names outside an expansion count as set. In `for f in a b; do n=$f; done` both `f` and `n`
    // lose their value before the body is walked.
    const { variables } = names.reduce((now, name) => assigned(now, name?.text ?? '', undefined), scope)
    const unsure: Scope = { folders: movesAbout ? undefined : scope.folders, variables }
    // Joined with the scope from before the body because there may be no round at all.
    return either(unsure, this.#sequence(node, unsure))
  }

  #assignment(node: SyntaxNode, scope: Scope): Scope {
    const value = node.childForFieldName('value')
    // The value may hold a substitution that starts programs, even if its text stays unknown.
    if (value) this.walk(value, scope)
    const name = node.childForFieldName('name')?.text ?? ''
    if (LOADERS.test(name)) this.#findings.isIncomplete = true
    const word = value && wordOf(value, scope)
    const isAppended = node.children.some((child) => child.type === '+=')
    // `undefined` stands for a value that isn't known, as after `A+=x` or when the word can't be
    // worked out. `A=` has no value node and gives the empty text, which is known.
    return assigned(scope, name, isAppended ? undefined : word ? (word.isKnown ? word.text : undefined) : '')
  }

  #redirected(node: SyntaxNode, scope: Scope): Scope {
    const body = node.childForFieldName('body')
    const redirects = node.namedChildren.filter((child) => child.id !== body?.id)
    const more = redirects.flatMap((redirect) => this.#redirect(redirect, scope))
    // A plain command skips `walk` so that words behind the file reach it: in `grep a >out b`, `b`
    // is an argument of `grep`.
    if (body?.type === 'command') return this.#command(body, scope, more)
    // Other bodies, such as a loop or a subshell, have no arguments that could take these words.
    if (more.length > 0) this.#findings.isIncomplete = true
    return body ? this.walk(body, scope) : scope
  }

  /** Gives the words that follow the file: to the shell they are arguments of the command. */
  #redirect(node: SyntaxNode, scope: Scope): SyntaxNode[] {
    const { redirects } = this.#findings
    if (node.type !== 'file_redirect') {
      redirects.input = true
      for (const child of node.namedChildren) this.walk(child, scope)
      // The grammar finds no backquotes in the text that follows.
      const [start, body] = ['heredoc_start', 'heredoc_body'].map((type) => node.namedChildren.find((child) => child.type === type)?.text ?? '')
      // With a quoted start such as `<<'END'` the shell leaves the text alone, so backquotes in it
      // run nothing.
      if (body?.includes('`') && !/['"\\]/.test(start ?? '')) this.#findings.isIncomplete = true
      return []
    }
    const [target, ...more] = node.namedChildren.filter((child) => child.type !== 'file_descriptor')
    const operator = node.children.find((child) => !child.isNamed)?.type ?? ''
    if (!target) return []
    this.walk(target, scope)
    // Another stream, such as in "2>&1".
    if (operator.endsWith('&') && /^(?:\d+|-)$/.test(target.text)) return more
    const word = wordOf(target, scope)
    // `<>` opens the file for both reading and writing and is therefore treated as a write below.
    if (operator.startsWith('<') && operator !== '<>') {
      redirects.input = true
      // The programs in a process substitution were found by the walk above, and there is no file
      // name to note.
      if (target.type !== 'process_substitution') this.touch('read', word, scope)
    } else {
      // What is written there is discarded, so it counts neither as output nor as a write.
      if (word.text === '/dev/null') return more
      redirects.output = true
      if (target.type !== 'process_substitution') this.touch('write', word, scope)
    }
    return more
  }

  #command(node: SyntaxNode, scope: Scope, more: SyntaxNode[]): Scope {
    const words: SyntaxNode[] = []
    // Assignments before a program see each other, but the program's words don't: in `A=1 echo $A`
    // the shell expands `$A` before A is set. That is why the words below use `scope`, and `own`
    // is never handed on.
    let own = scope
    for (const child of node.namedChildren) {
      if (child.type === 'variable_assignment') own = this.#assignment(child, own)
      else if (child.type.endsWith('_redirect')) more = [...more, ...this.#redirect(child, scope)]
      else words.push(child)
    }
    const all = [...words, ...more]
    // Walking the words first lists the programs in their substitutions ahead of this one: `echo
    // $(date)` gives `date`, then `echo`.
    for (const word of all) this.walk(word, scope)
    return this.start(all.map((word) => wordOf(word, scope)), scope)
  }

  /** A program with its arguments, wherever in the command it was found. */
  start(words: readonly Word[], scope: Scope): Scope {
    const [program, ...args] = words
    if (!program) return scope
    // Such a word is no program: the grammar has lost its way.
    if (!program.isKnown || RESERVED.test(program.text)) this.#findings.isIncomplete = true
    const invocation: Invocation = { program: program.text, args: args.map(({ text }) => text) }
    // The body was walked where the function is defined, so the call adds nothing.
    if (program.isKnown && this.#findings.functions.has(program.text)) return scope
    if (program.text === 'cd' || program.text === 'pushd' || program.text === 'popd') return this.#changeFolder(program.text, args, scope)
    // Added before judging, so that a program comes ahead of those it starts: `find . -exec rm {}
    // +` gives `find`, then `rm`.
    this.#findings.commands.push(invocation)
    judge(invocation, args, {
      findings: this.#findings,
      touch: (kind, word) => this.touch(kind, word, scope),
      // The scope that comes back is dropped, because what another program starts can't move this
      // shell.
      start: (inner) => void this.start(inner, scope),
      nest: (text) => this.#nest(text, exported(scope)),
    })
    return scope
  }

  touch(kind: 'read' | 'write' | 'delete', word: Word, scope: Scope): void {
    const text = word.isKnown ? word.text : word.pattern === undefined ? undefined : `${word.pattern}*`
    const paths = text === undefined ? undefined : resolvePath(scope, text)
    if (!paths) {
      this.#findings.isIncomplete = true
      // Here there is a path but no folder to resolve it from, which is worth a warning of its
      // own.
      if (text !== undefined) this.#findings.warnings.add('unknown_command_directory')
    }
    for (const path of paths ?? []) {
      if (kind === 'read') this.#findings.reads.add(path)
      else this.#findings.writes.add(path)
      // A deletion is also among the writes, and that alone keeps the command from being
      // `readonly`.
      if (kind === 'delete') this.#findings.deletes.add(path)
    }
  }

  #changeFolder(program: string, args: readonly Word[], scope: Scope): Scope {
    const target = args.find(({ text }) => !/^-[LPe@]$|^--$/.test(text))
    // Earlier folders aren't kept, so the place these lead back to is unknown.
    if (program === 'popd' || target?.text === '-') return changedFolder(scope, undefined)
    if (!target) return changedFolder(scope, scope.variables.get('HOME'))
    return changedFolder(scope, target.isKnown ? target.text : undefined)
  }
}

/** What another shell surely has of this one. */
const exported = (scope: Scope): Scope => ({
  ...scope,
  variables: new Map([...scope.variables].filter(([name]) => name === 'HOME' || name === 'PWD')),
})

/**
 * Matched against the whole word, so a program such as `./done` isn't taken for a keyword.
 */
const RESERVED = /^(?:!|\{|\}|\[\[|\]\]|case|coproc|do|done|elif|else|esac|fi|for|function|if|in|select|then|until|while)$/

/** Variables by which a program loads or starts something else. */
const LOADERS = new RegExp(`^(?:${[
  'PATH', 'BASH_ENV', 'ENV', 'IFS', 'SHELLOPTS', 'BASHOPTS', 'PROMPT_COMMAND', 'BASH_FUNC_.*', 'LD_.*', 'DYLD_.*', 'GIT_.*', 'EDITOR', 'VISUAL',
  '(?:.*_)?PAGER', 'NODE_OPTIONS', 'PYTHON(?:PATH|STARTUP|HOME)', 'PERL5(?:LIB|OPT)', 'RUBY(?:LIB|OPT)', 'JAVA_TOOL_OPTIONS',
].join('|')})$`)

/** The whole command when it is nothing but one program and words. */
function literalOf(root: SyntaxNode, scope: Scope): Partial<CommandAnalysis> {
  const [statement, ...others] = root.namedChildren
  if (!statement || others.length > 0 || root.children.some((child) => child.type === '&')) return {}
  if (statement.type === 'negated_command') return { negated: true }
  // A second redirect lands in `further` and rules out a literal form.
  const [command, redirect, ...further] = statement.type === 'redirected_statement' ? statement.namedChildren : [statement]
  if (command?.type !== 'command' || further.length > 0) return {}
  const words = command.namedChildren.map((child) => wordOf(child, scope))
  const [program, ...args] = words
  if (!program || !words.every(({ isPlain }) => isPlain)) return {}
  const invocation = { program: program.text, args: args.map(({ text }) => text) }
  if (!redirect) return { literalCommand: invocation }
  // With a descriptor in front, as in `2>a`, the first child isn't the operator, so the command
  // has no literal form.
  const [operator, target, ...more] = redirect.children
  const isOutput = operator?.type === '>' || operator?.type === '>>'
  const path = target && wordOf(target, scope)
  if (redirect.type !== 'file_redirect' || !isOutput || !path?.isPlain || more.length > 0) return {}
  return { literalOutputRedirect: { command: invocation, path: path.text, operator: operator.type === '>' ? '>' : '>>' } }
}
