import { TEAM_JSON_MAX_BYTES } from '#contract/teams/limits.ts'
import { type TeamTemplate, TeamTemplateSchema } from '#contract/teams/team.ts'
import { readZipEntry } from '#platform/base/unzip.ts'
import { createZip } from '#platform/base/zip.ts'

const ENTRY = 'team.json'
const ZIP_SIGNATURE = Buffer.from([0x50, 0x4b, 0x03, 0x04])
export const isArchive = (file: Buffer): boolean => file.subarray(0, 4).equals(ZIP_SIGNATURE)

/** Where the files of a Bot's skill lie in the archive. */
export const skillPlace = (ref: string, folder: string): string => `skills/${ref}/${folder}`

/** `files` are those of the skills. */
export function writeTeamFile(team: TeamTemplate, files: readonly { name: string; bytes: Uint8Array }[] = []): Buffer {
  const bytes = Buffer.from(JSON.stringify(TeamTemplateSchema.parse(team)))
  if (bytes.length > TEAM_JSON_MAX_BYTES) throw new RangeError('The team is too large')
  const modified = new Date()
  return createZip([{ name: ENTRY, bytes }, ...files].map((file) => ({ ...file, modified })))
}

/** Early files are the text itself. Fails for whatever is no team. */
export function readTeamFile(file: Buffer): TeamTemplate {
  const bytes = isArchive(file) ? readZipEntry(file, ENTRY, TEAM_JSON_MAX_BYTES) : file
  if (!bytes || bytes.length > TEAM_JSON_MAX_BYTES) throw new RangeError('Not a team file')
  return TeamTemplateSchema.parse(JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes)))
}
