/*
 * Lists occupations and links each to the roles that suit it. The catalog picks one language for
 * name and blurb, copies the role ids and leaves their order as it is here.
 */
import type { InBoth } from './role.ts'

/**
 * Holds ids in place of the roles themselves, so a role's texts and rules are kept in one place,
 * however many professions point to it.
 */
export interface Profession {
  id: string
  name: InBoth<string>
  /**
   * A few words on the work, shown in one language beside the name.
   */
  blurb: InBoth<string>
  /** A name of the pages' icons. */
  icon: string
  /**
   * Must match the ids of entries in the roles list, since a string type cannot check that. A role
   * may serve several professions: "writer" stands under both writing and own-business. Each entry
   * below names three, without repeating one inside the same list.
   */
  roles: readonly string[]
}

/** What people do, and whom they would have beside them for it. */
export const professions: readonly Profession[] = [
  {
    id: 'software',
    name: { zh: '写软件', en: 'Building software' },
    blurb: { zh: '开发、审查、排查故障', en: 'Develop, review, find faults' },
    icon: 'terminal',
    roles: ['software-developer', 'code-reviewer', 'fault-finder'],
  },
  {
    id: 'product',
    name: { zh: '做产品和设计', en: 'Product and design' },
    blurb: { zh: '需求、界面、用户访谈', en: 'Briefs, interfaces, interviews' },
    icon: 'bulb',
    roles: ['product-manager', 'interface-designer', 'user-researcher'],
  },
  {
    id: 'research',
    name: { zh: '研究和分析', en: 'Research and analysis' },
    blurb: { zh: '查资料、读论文、算数据', en: 'Sources, papers, data' },
    icon: 'chart',
    roles: ['researcher', 'paper-reader', 'data-analyst'],
  },
  {
    id: 'writing',
    name: { zh: '写作和翻译', en: 'Writing and translating' },
    blurb: { zh: '撰稿、编辑、翻译', en: 'Write, edit, translate' },
    icon: 'edit',
    roles: ['writer', 'editor', 'translator'],
  },
  {
    id: 'management',
    name: { zh: '管理和办公', en: 'Management and office' },
    blurb: { zh: '邮件、会议、项目计划', en: 'Mail, meetings, projects' },
    icon: 'briefcase',
    roles: ['assistant', 'minute-taker', 'project-planner'],
  },
  {
    id: 'own-business',
    name: { zh: '自己的生意', en: 'My own business' },
    blurb: { zh: '文案、账目、日常杂事', en: 'Texts, figures, daily tasks' },
    icon: 'home',
    roles: ['assistant', 'writer', 'data-analyst'],
  },
  {
    id: 'study',
    name: { zh: '学习和教学', en: 'Studying and teaching' },
    blurb: { zh: '讲解、阅读、改文章', en: 'Explain, read, improve texts' },
    icon: 'star',
    roles: ['tutor', 'paper-reader', 'editor'],
  },
  {
    id: 'everyday',
    name: { zh: '日常生活', en: 'Everyday life' },
    blurb: { zh: '安排生活、学点东西、想清楚事情', en: 'Plan, learn, think things through' },
    icon: 'calendar',
    roles: ['everyday-planner', 'tutor', 'thinking-partner'],
  },
]
