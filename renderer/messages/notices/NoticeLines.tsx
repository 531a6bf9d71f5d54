import type { ComponentType } from 'react'

import type { ChatNotice } from '#contract/notices/notice.ts'

/** What happened around the Bot's runs, between the messages. No kind of it has a look of its own yet. */
export const NoticeLines: ComponentType<{ notices: readonly ChatNotice[] }> = () => null
