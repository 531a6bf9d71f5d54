/*
 * Makes one Skills and hands the same instance to SkillImports, which adopts previews into it.
 */
import { defineService } from '../../brain.ts'
import { SkillImports } from './skillImports.ts'
import { Skills } from './skills.ts'

export const services = defineService((brain) => {
  const skills = new Skills(brain)
  return { skills, imports: new SkillImports(brain, skills) }
})
