/*
 * Answers which of the variables in BRAIN_AUTH_ENV_NAMES had a value at the start, and what one
 * holds, or null.
 */
import { BRAIN_AUTH_ENV_NAMES } from '../../brain/process/environment.ts'
import { answerHost } from '../host.ts'
import { createEnvReader } from './envReader.ts'

export const methods = answerHost<'env'>(({ originalEnv }) => {
  const env = createEnvReader(originalEnv, BRAIN_AUTH_ENV_NAMES, process.platform)
  return {
    'host.env.detect': () => env.detect(),
    'host.env.read': ({ name }) => env.read(name) ?? null,
  }
})
