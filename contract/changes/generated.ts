const FOLDERS = /(?:^|\/)(?:node_modules|vendor|dist|build|out|target|coverage|__pycache__|\.next|\.nuxt)\//
const FILES = /(?:^|\/)(?:package-lock\.json|npm-shrinkwrap\.json|pnpm-lock\.yaml|yarn\.lock|bun\.lockb?|Cargo\.lock|Gemfile\.lock|composer\.lock|poetry\.lock|uv\.lock|Pipfile\.lock|go\.sum|flake\.lock|[^/]+\.(?:min\.(?:js|css)|map|pyc))$/

/** Whether programs write the file, such as lock files, build output and dependencies: people read it last. */
export const isGenerated = (path: string): boolean => FOLDERS.test(path) || FILES.test(path)
