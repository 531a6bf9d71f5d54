import * as z from 'zod'

import { bilingual } from '../common/bilingual.ts'
import { maxLength } from '../common/maxLength.ts'
import { ApplicationCardSchema, unsupportedClaudePluginComponents } from './bundle.ts'

const words = z.string().check(maxLength(4096))
const record = z.record(z.string(), z.unknown())

/** What a package says of itself. What else it holds is looked at only to tell what isn't imported. */
export const parseClaudePluginManifest = (manifest: unknown) =>
  z
    .looseObject({
      name: words.optional(),
      version: z.union([z.string(), z.number()]).transform(String).pipe(words).optional(),
      description: words.optional(),
      mcpServers: z.union([z.string(), record]).optional(),
      userConfig: z.record(z.string(), record).optional(),
    })
    .parse(manifest)
export type PackageManifest = ReturnType<typeof parseClaudePluginManifest>

/** A folder that is an app of its own, with the server that its connection needs. */
export const PortableVeskBotApplicationSchema = z.strictObject({
  format: z.literal('veskbot-application'),
  id: z.string().regex(/^[a-z][a-z0-9.-]{0,63}$/),
  card: ApplicationCardSchema,
  server: z.strictObject({
    entry: z.string().regex(/^(?!\/)(?!.*(?:^|\/)\.\.?(?:\/|$))[\w./-]{1,500}$/),
    env: z.record(z.string(), z.string()).default({}),
    networkDomains: z.array(z.string()).max(64).default([]),
  }),
})
export type PortableApplication = z.infer<typeof PortableVeskBotApplicationSchema>

const text = z.union([words, bilingual(2000).transform(({ zh, en }) => `${zh} / ${en}`)])

/** A text as packages write it: plain, or in both languages. */
export const pluginText = (value: unknown): string | undefined => text.safeParse(value).data

const neverImported = new Set([...unsupportedClaudePluginComponents.map(({ path }) => path), 'extensions'])

/** What an import never copies, and no server of it may refer to. */
export const isExcludedPluginEntry = (name: string, isInRoot: boolean): boolean =>
  /^(?:\.git|\.hg|\.svn|\.ds_store|\.env(?!\.example$).*)$/i.test(name) || (isInRoot && neverImported.has(name.toLowerCase()))

/** Whether a command would put the output of another one into itself. */
export const hasPluginCommandSubstitution = (command: string): boolean => /`|\$\(/.test(command)
