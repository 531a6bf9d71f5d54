/*
 * Lists the apps that can be connected, as plain data with texts in Chinese and English. Each
 * entry has the address for its tool calls and the modes in which a person can connect it. Three
 * of them share the sign-in in the browser, and GitHub takes a pasted token instead. An id must
 * not occur twice, and the test beside this list holds new entries to that.
 */
import type { BuiltinApp } from '#contract/connectors/apps.ts'

/** An app with the address at which its maker answers tool calls. */
export interface AppEntry extends Omit<BuiltinApp, 'supported'> {
  /**
   * Kept apart from what is shown of an app: the test takes it off an entry before it holds the
   * rest against the schema.
   */
  readonly url: string
}

/**
 * The part that the sign-in modes have in common; each spreads it and adds its own documentation
 * and capability. `as const` keeps `oauth` a literal type, where a plain object would widen it to
 * any string. A change to the id or the help text here reaches each app that spreads it.
 */
const signIn = {
  id: 'sign-in', auth: 'oauth',
  help: { zh: '浏览器会打开登录页面。登录并同意后回到这里。', en: 'A page opens in your browser. Sign in there, agree, and come back.' },
} as const

/** Apps that answer tool calls themselves, so that connecting one takes no configuration. */
export const apps: readonly AppEntry[] = [
  {
    id: 'notion', category: 'notes', url: 'https://mcp.notion.com/mcp',
    name: { zh: 'Notion', en: 'Notion' },
    description: { zh: '查找、阅读和编写你的页面与数据库。', en: 'Find, read and write your pages and databases.' },
    modes: [{
      ...signIn, documentationUrl: 'https://developers.notion.com/docs/mcp',
      capability: { zh: '你在 Notion 里能看到和修改的内容', en: 'What you can see and change in Notion' },
    }],
  },
  {
    id: 'linear', category: 'work', url: 'https://mcp.linear.app/mcp',
    name: { zh: 'Linear', en: 'Linear' },
    description: { zh: '查找、创建和更新事项与项目。', en: 'Find, create and update issues and projects.' },
    modes: [{
      ...signIn, documentationUrl: 'https://linear.app/docs/mcp',
      capability: { zh: '你在 Linear 里能看到和修改的内容', en: 'What you can see and change in Linear' },
    }],
  },
  {
    id: 'github', category: 'development', url: 'https://api.githubcopilot.com/mcp/',
    name: { zh: 'GitHub', en: 'GitHub' },
    description: { zh: '阅读代码、议题和拉取请求，并参与其中。', en: 'Read code, issues and pull requests, and take part in them.' },
    modes: [{
      id: 'token', auth: 'bearer', documentationUrl: 'https://docs.github.com/authentication/keeping-your-account-and-data-secure/managing-your-personal-access-tokens',
      capability: { zh: '令牌允许的内容', en: 'What the token allows' },
      help: { zh: '在 GitHub 的设置里创建一个访问令牌，只勾选需要的权限，然后粘贴到这里。', en: 'Create a personal access token in GitHub’s settings with only the rights that are needed, and paste it here.' },
    }],
  },
  {
    id: 'sentry', category: 'development', url: 'https://mcp.sentry.dev/mcp',
    name: { zh: 'Sentry', en: 'Sentry' },
    description: { zh: '查看程序出现的错误及其原因。', en: 'Look into the errors of your programs and what caused them.' },
    modes: [{
      ...signIn, documentationUrl: 'https://docs.sentry.io/product/sentry-mcp/',
      capability: { zh: '你在 Sentry 里能看到的项目', en: 'The projects that you can see in Sentry' },
    }],
  },
]
