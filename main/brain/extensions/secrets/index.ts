import { untilAborted } from '#platform/base/wait.ts'

import { services as accountsOf } from '../../services/accounts/index.ts'
import { services as secretsOf } from '../../services/secrets/index.ts'
import { secrets as words } from '../../words/secrets.ts'
import { defineExtension } from '../extension.ts'

/** Tells a Bot which secrets its commands may ask for, by name, and lets no run begin that could read a value. */
export const extensions = defineExtension((api, brain, { request }) => {
  const secrets = secretsOf(brain)
  const accounts = accountsOf(brain)
  api.on('before_agent_start', async ({ run, sections }) => {
    await untilAborted(Promise.all([secrets.learn(), accounts.learn()]), run.signal)
    const own = secrets.of(request.bot.id)
    if (own.length > 0) sections.set('veskbot_secrets', brain.store.redact(words.available(own)))
  })
})
