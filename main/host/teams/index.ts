/*
 * Answers the team requests with one `TeamFiles` object, so a cancel goes to the same object that
 * picks, reads and saves. `cancel` itself returns null.
 */
import { answerHost, defineHostService } from '../host.ts'
import { TeamFiles } from './teamFiles.ts'

const teamFiles = defineHostService((host) => new TeamFiles(host))

export const methods = answerHost<'teams'>((host) => {
  const files = teamFiles(host)
  return {
    'host.teams.pickFile': () => files.pickFile(),
    'host.teams.read': ({ file }) => files.read(file),
    'host.teams.save': async ({ archive, defaultName }) => ({ saved: await files.save(archive, defaultName) }),
    'host.teams.cancel': () => {
      files.cancel()
      return null
    },
  }
})
