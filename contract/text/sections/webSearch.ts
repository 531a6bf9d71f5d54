import type { Section } from '../section.ts'

/** With which service Bots search the web. */
export const section = {
  'search.title': ['搜索网页', 'Web search'],
  'search.provider': ['搜索服务', 'Search with'],
  'search.keyless': ['自动选择', 'Whatever works'],
  'search.duckduckgo': ['DuckDuckGo', 'DuckDuckGo'],
  'search.bing': ['Bing', 'Bing'],
  'search.brave': ['Brave Search', 'Brave Search'],
  'search.tavily': ['Tavily', 'Tavily'],
  'search.searxng': ['SearXNG', 'SearXNG'],
  'search.sends.keyless': ['搜索词会发给公共搜索服务', 'Search words go to public search services'],
  'search.sends.duckduckgo': ['搜索词会发给 DuckDuckGo', 'Search words go to DuckDuckGo'],
  'search.sends.bing': ['搜索词会发给 Bing', 'Search words go to Bing'],
  'search.sends.brave': ['搜索词会发给 Brave，需要 API 密钥', 'Search words go to Brave, which needs an API key'],
  'search.sends.tavily': ['搜索词会发给 Tavily，需要 API 密钥', 'Search words go to Tavily, which needs an API key'],
  'search.sends.searxng': ['搜索词会发给你选择的服务器', 'Search words go to a server of your choice'],
  'search.key': ['API 密钥', 'API key'],
  'search.keySaved': ['已保存。输入新密钥可以替换。', 'Saved. Enter another one to replace it.'],
  'search.server': ['服务器地址', 'Server address'],
  'search.serverInvalid': ['请输入以 http:// 或 https:// 开头的地址。', 'Enter an address that starts with http:// or https://.'],
  'search.keyInvalid': ['密钥里有不能使用的字符。', 'This holds characters that no key has.'],
  'search.rechoose': ['还没有同意把搜索词发给 {provider}。', 'Search words don’t go to {provider} until you agree.'],
  'search.agree': ['同意', 'Agree'],
  'search.remove': ['移除搜索服务', 'Remove the search service'],
  'search.removeShort': ['移除', 'Remove'],
} as const satisfies Section
