import { listTopics } from '#store/topics/topicListing.ts'

import { type Ratio, sideBySide, timed } from '../ratio.ts'
import { type Chats, createChats } from './chats.ts'
import { checkPages, measureSearch } from './search.ts'
import { measureUndo } from './undo.ts'
import { measureWriting } from './writing.ts'

/** The store with a million messages: what grows with them, and what it costs on top of SQLite. */
export async function measure(): Promise<Ratio[]> {
  using small = createChats(100_000)
  checkPages(small.store)
  using large = createChats(1_000_000)
  return [
    ...(await measureGrowth(large, small)),
    ...(await measureSearch(large.store)),
    await measureWriting(large),
    ...(await measureUndo(small)),
  ]
}

/** What a person opens all the time must not get slower while everything else grows tenfold. */
async function measureGrowth(large: Chats, small: Chats): Promise<Ratio[]> {
  const reads = {
    'The sidebar': ({ store }: Chats) => store.sidebar.list(),
    "A topic's newest messages": ({ store, longTopicId }: Chats) => store.messages.list(longTopicId),
    'The topics of a Bot that has 5,000': ({ store, busyBotId }: Chats) => listTopics(store, { botId: busyBotId }),
  }
  const ratios: Ratio[] = []
  for (const [name, read] of Object.entries(reads)) {
    const time = (chats: Chats) => () => timed(async () => read(chats))
    const times = await sideBySide(300, time(large), time(small))
    ratios.push({ name: `${name} among ten times as many messages`, ...times, aim: 1.25 })
  }
  return ratios
}
