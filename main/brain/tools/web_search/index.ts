/*
 * Puts a query to the chosen search engines, one after the other, until one gives results. The
 * list of engines is read twice: the policy turns it into the addresses to be permitted, and the
 * call then works through it under that leave.
 */
import * as z from 'zod'

import { maxLength } from '#contract/common/maxLength.ts'
import { searchUrl, searchWeb } from '#platform/web/search.ts'

import { services as networkOf } from '../../services/network/index.ts'
import { services as webSearchOf } from '../../services/webSearch/index.ts'
import { web as words } from '../../words/web.ts'
import { defineTool } from '../tool.ts'
import { UnusableArguments } from '../wants.ts'

export const tools = {
  web_search: defineTool({
    group: 'web',
    description: 'Search the web. Gives titles, addresses and short excerpts; read a page with web_fetch before you rely on it. Put nothing private of the person into the query.',
    schema: z.strictObject({ query: z.string().trim().min(1).check(maxLength(400)) }),
    policy: {
      category: 'web',
      operation: 'read',
      wants: async ({ query }, brain) => {
        const engines = await webSearchOf(brain).engines()
        if (engines.length === 0) throw new UnusableArguments(words.notChosen)
        // Asks for the addresses of all engines at once, as nobody knows yet which one will have
        // results.
        return { search: { query, urls: engines.map((engine) => searchUrl(engine, query)) } }
      },
    },
    attributes: { readOnly: true },
    parallel: true,
  }, (brain, run) => async ({ query }, { signal, leave, id: toolCallId }) => {
    const engines = await webSearchOf(brain).engines()
    if (engines.length === 0) throw new Error(words.notChosen)
    let failure: unknown
    for (const engine of engines) {
      try {
        const results = await searchWeb(engine, query, { ...leave.web, signal, usesProxy: networkOf(brain).config().enabled })
        const { bot, topicId: conversationId } = run.request
        // Comes before the check for results, so an engine that answered with none is recorded,
        // too.
        brain.store.audit.append({ botId: bot.id, runId: run.id, kind: 'search.sent', detail: { conversationId, toolCallId, toolName: 'web_search', providerName: engine.provider } })
        if (results.length > 0) return words.results(results)
      } catch (error) {
        // An abort ends the whole search; without this the loop would go on to the next engine.
        signal.throwIfAborted()
        // Keeps the first failure. If one engine fails and the next finds nothing, that failure is
        // reported; if the next has results, it goes unmentioned.
        failure ??= error
      }
    }
    if (failure) throw new Error(words.failed(failure), { cause: failure })
    return words.nothing
  }),
}
