import { mkdir, utimes } from 'node:fs/promises'
import { delimiter, join } from 'node:path'

import { writePrivateFile } from '#platform/base/privateFile.ts'
import { runGit } from '#platform/git/runGit.ts'
import type { SandboxRules } from '#platform/sandbox/sandbox.ts'

import type { Brain } from '../../brain.ts'
import { skillsFolder } from '../skills/skillsFolder.ts'
import type { CommandOrigin } from './command.ts'
import { commandLogFolder } from './logFiles.ts'
import { withRepository } from './repositoryRules.ts'

/** Of the person's Git configuration what says who and how, and starts nothing. */
const GIT_KEYS = /^(?:user\.name|user\.email|init\.defaultbranch|core\.autocrlf|pull\.rebase|pull\.ff|merge\.conflictstyle)$/

/** What commands find around them besides the folders that they got leave for. */
export class CommandEnvironment {
  readonly #brain: Brain
  #gitFile: Promise<string | undefined> | undefined

  constructor(brain: Brain) {
    this.#brain = brain
  }

  /** Where programs are: in the folders that the person named, and where the terminal looks. */
  get path(): { readonly PATH?: string } {
    const { store, activity } = this.#brain
    const folders = new Set([...(store.permissions.settings().pathEntries ?? []), ...activity.terminalPath])
    return folders.size === 0 ? {} : { PATH: [...folders].join(delimiter) }
  }

  /** What one command puts into its temporary folder or home, the next one of the topic finds there. */
  async confined(rules: SandboxRules, cwd: string, { botId, conversationId }: CommandOrigin): Promise<{ readonly rules: SandboxRules; readonly variables: Readonly<Record<string, string>> }> {
    const { dataDir } = this.#brain
    const temporary = join(temporaryFolder(dataDir, botId), conversationId)
    const [{ readable = [], ...others }, gitFile] = await Promise.all([withRepository(rules, cwd), this.#gitConfiguration(), mkdir(temporary, { recursive: true, mode: 0o700 })])
    // It stays for as long as it is used.
    await utimes(temporary, new Date(), new Date())
    const opened = [commandLogFolder(dataDir, botId), skillsFolder(dataDir, botId), ...(gitFile === undefined ? [] : [gitFile])]
    return { rules: { ...others, temporary, readable: [...readable, ...opened] }, variables: gitFile === undefined ? {} : { GIT_CONFIG_GLOBAL: gitFile } }
  }

  /** The person's own file may hold keys, and start programs. */
  #gitConfiguration(): Promise<string | undefined> {
    this.#gitFile ??= this.#writeGitConfiguration().catch(() => undefined)
    return this.#gitFile
  }

  async #writeGitConfiguration(): Promise<string> {
    const { dataDir, stopping } = this.#brain
    const { stdout } = await runGit(['config', '--global', '--null', '--list'], { cwd: dataDir, signal: stopping })
    const lines = stdout.split('\0').flatMap((entry) => {
      const [key = '', ...value] = entry.split('\n')
      const [section, name] = key.split('.')
      return GIT_KEYS.test(key) ? `[${section}]\n\t${name} = ${JSON.stringify(value.join(' '))}\n` : []
    })
    const file = join(dataDir, 'commands', 'gitconfig')
    await writePrivateFile(file, lines.join(''))
    return file
  }
}

export const temporaryFolder = (dataDir: string, botId: string): string => join(dataDir, 'bots', botId, 'temporary')
