import { services as skillsOf } from '../../services/skills/index.ts'
import { defineExtension } from '../extension.ts'

/** Notes when a Bot has read how one of its skills is done. */
export const extensions = defineExtension((api, brain, { request: { bot } }) => {
  api.on('tool_execution_end', ({ call, result }) => {
    if (result.isError) return
    const { skills } = skillsOf(brain)
    const skill = skills.readBy(bot.id, call)
    if (skill) skills.noteUse(skill)
  })
})
