import { services as skillsOf } from '../../services/skills/index.ts'
import { defineExtension } from '../extension.ts'

/** Notes when a Bot has read how one of its skills is done. */
export const extensions = defineExtension((api, brain, { request: { bot } }) => {
  api.on('tool_execution_end', ({ call, result }) => {
    if (result.isError) return
    const skill = skillsOf(brain).skills.readBy(bot.id, call)
    if (skill) brain.store.skills.setUsed(skill.id)
  })
})
