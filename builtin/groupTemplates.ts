/*
 * Describes ready-made groups and holds the list of them, with every text in both languages. A
 * template refers to its members by role id only, and the texts are written with exactly those
 * members in mind. groupIn in the catalog picks one language, puts the coordinator in front of the
 * others and joins the welcome with the quick starts into one message.
 */
import type { InBoth } from './role.ts'

/** A group that works together from its first message on. */
export interface GroupTemplate {
  /**
   * Different for each template, and the same in every language.
   */
  id: string
  name: InBoth<string>
  summary: InBoth<string>
  /** Leads the group, and is its first member. */
  coordinator: string
  /**
   * Role ids without the coordinator, in the order in which they follow it. They are plain
   * strings, so the compiler does not notice a misspelt one. In product-team, three ids here make
   * a group of four.
   */
  others: readonly string[]
  /** What all members keep to. */
  announcement: InBoth<string>
  /** The coordinator's first words; the beginnings follow them. */
  welcome: InBoth<string>
  /**
   * Each text becomes one "- " line at the end of the welcome and is also handed over as a list of
   * its own. Keep it free of line breaks, or one beginning would spread over several lines there.
   */
  quickStarts: InBoth<readonly string[]>
}

/**
 * The catalog keeps this order. When the members of a group change, its texts have to change too:
 * the software team's welcome speaks of "the other two", which holds only while others has two
 * ids, and its announcement gives the reviewer a duty. The two languages need not match word for
 * word: the writing desk's second quick start asks for English in the Chinese text and for Chinese
 * in the English one.
 */
export const groupTemplates: readonly GroupTemplate[] = [
  {
    id: 'software-team',
    name: { zh: '软件小组', en: 'Software team' },
    summary: { zh: '开发、审查、排查，改动有人把关', en: 'Develops, reviews and finds faults, with a second look at every change' },
    coordinator: 'software-developer',
    others: ['code-reviewer', 'fault-finder'],
    announcement: {
      zh: '一次只由一位成员修改同一个文件夹。改动先由审查看过，再告诉用户完成了。故障先重现，再修复。',
      en: 'Only one member changes a folder at a time. The reviewer sees a change before the person is told that it is done. Make a fault happen again before you mend it.',
    },
    welcome: {
      zh: '告诉我要做什么，或者选一个项目文件夹。我来动手，另外两位负责审查和排查故障。',
      en: 'Tell me what to build, or choose the folder of a project. I do the work, and the other two review it and track down faults.',
    },
    quickStarts: {
      zh: ['看看这个项目，说说它怎么运行，哪里最需要改进。', '我想做一个小工具。先问我几个问题，再提出最简单的做法。'],
      en: ['Look at this project and say how it works and what needs work most.', 'I want to build a small tool. Ask me a few questions, then propose the simplest way.'],
    },
  },
  {
    id: 'research-desk',
    name: { zh: '调研小组', en: 'Research desk' },
    summary: { zh: '查资料、算数据，写成一份报告', en: 'Finds sources, works out the numbers and writes them up' },
    coordinator: 'researcher',
    others: ['data-analyst', 'writer'],
    announcement: {
      zh: '每个结论都注明来源和日期。数字由数据分析核对。报告先给结论，再给依据，不确定的地方写明。',
      en: 'Every finding names its source and date. The analyst checks all numbers. Reports give the answer first, then what it rests on, and say what is uncertain.',
    },
    welcome: {
      zh: '你想弄清楚什么？我来找资料，数据分析核对数字，撰稿把结果写成你能直接用的报告。',
      en: 'What would you like to find out? I look for sources, the analyst checks the numbers, and the writer turns it all into a report that you can use.',
    },
    quickStarts: {
      zh: ['比较几种做法，告诉我该选哪一种，为什么。', '把一个我不熟悉的话题讲清楚，写成一页纸。'],
      en: ['Compare a few options and tell me which to choose, and why.', 'Explain a subject that is new to me on one page.'],
    },
  },
  {
    id: 'writing-desk',
    name: { zh: '写作小组', en: 'Writing desk' },
    summary: { zh: '撰稿、修改、翻译，一起完成', en: 'Writes, edits and translates in one go' },
    coordinator: 'writer',
    others: ['editor', 'translator'],
    announcement: {
      zh: '先确定读者、用途和长度。编辑保留作者的语气，并说明改了什么。翻译用定稿，不用草稿。',
      en: 'Settle the reader, the purpose and the length first. The editor keeps the author’s voice and says what changed. Translate the final text, not the draft.',
    },
    welcome: {
      zh: '把材料或想法告诉我。我写初稿，编辑修改，需要的话再翻译成另一种语言。',
      en: 'Give me your material or an idea. I write the draft, the editor goes over it, and the translator takes it into another language if you need one.',
    },
    quickStarts: {
      zh: ['我有一些零散的想法，帮我写成一篇文章。', '我把一封重要的邮件贴给你们，请改好并翻译成英文。'],
      en: ['I have some loose ideas. Make an article of them.', 'I will paste an important e-mail. Improve it, then translate it into Chinese.'],
    },
  },
  {
    id: 'product-team',
    name: { zh: '产品小组', en: 'Product team' },
    summary: { zh: '从用户的问题到可以开发的方案', en: 'From what users struggle with to a plan that can be built' },
    coordinator: 'product-manager',
    others: ['user-researcher', 'interface-designer', 'software-developer'],
    announcement: {
      zh: '先说清楚谁有什么问题，再谈功能。猜测要标明是猜测。方案要小到可以先试一试。',
      en: 'Say who has which problem before you speak of features. Mark guesses as guesses. Keep each plan small enough to try.',
    },
    welcome: {
      zh: '说说你的产品，或者用户遇到的问题。我们一起弄清需求、画出界面，再排出可以动手的步骤。',
      en: 'Tell us about your product, or about what its users struggle with. We find out what they need, sketch the screens and lay out the steps.',
    },
    quickStarts: {
      zh: ['我有一个产品想法，帮我找出最先要验证的是什么。', '用户总是卡在注册这一步，我们该怎么改？'],
      en: ['I have an idea for a product. Find out what to test first.', 'People keep giving up when they sign up. What should we change?'],
    },
  },
]
