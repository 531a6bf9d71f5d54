import { releaseBuild } from '#contract/app/release.ts'
import { UPDATES_CHANNEL, UPDATES_STATE_CHANNEL } from '#contract/desktop/channels.ts'
import { DesktopUpdateActionSchema } from '#contract/desktop/updates.ts'
import { Disposables } from '#platform/base/disposables.ts'
import type { Shell, ShellWindow } from '#platform/shell/api.ts'

import type { Logger } from '../../log/logger.ts'
import { runningImage } from '../../startup/runningImage.ts'
import { parseSystemProxy } from '../systemProxy.ts'
import { AppUpdater } from './appUpdater.ts'
import { updateBlocker } from './updateBlocker.ts'
import { UpdateClient } from './updateClient.ts'
import { UpdateProxy } from './updateProxy.ts'

export interface AppUpdatesOptions {
  shell: Pick<Shell, 'app'>
  window: Pick<ShellWindow, 'handle' | 'send' | 'destroyed' | 'resolveProxy'>
  logger: Logger
  /** Where the publisher tells of releases. */
  feed: string
  appDir: string
  env: NodeJS.ProcessEnv
  shutdown: () => Promise<boolean>
}

export interface AppUpdates {
  setProxy: (url: string | null) => void
  /** What the exit must free the installed files for. */
  readonly installPending: boolean
  dispose: () => void
}

/** Keeps the main window's page in step with the updater, and lets it steer that. */
export function startAppUpdates({ shell: { app }, window, logger, feed, appDir, env, shutdown }: AppUpdatesOptions): AppUpdates {
  const { platform, arch } = process
  const owned = new Disposables()
  const proxy = new UpdateProxy(async () => parseSystemProxy(await window.resolveProxy(feed)))
  let updater: AppUpdater | undefined

  async function create(): Promise<AppUpdater | undefined> {
    const build = releaseBuild(platform, arch)
    const image = runningImage(env, appDir)
    const blocker = await updateBlocker({ packaged: app.packaged, platform, executable: app.executable, image })
    if (!build || owned.disposed) return undefined
    if (blocker) logger.info(`In-app update unavailable (${blocker}); download page offered`)
    const userAgent = `VeskBot/${app.version} (${platform}; ${arch})`
    updater = new AppUpdater({
      logger,
      currentVersion: app.version,
      blocker,
      installable: image !== undefined,
      client: new UpdateClient({ feed, userAgent, build, image, connect: (signal) => proxy.connect(signal) }),
      shutdown,
      relaunch() {
        app.relaunch()
        app.quit()
      },
    })
    updater.onChange((state) => {
      if (!window.destroyed) window.send(UPDATES_STATE_CHANNEL, state)
    })
    owned.add(() => updater?.dispose())
    updater.start()
    return updater
  }

  const created = create()
  owned.add(
    () => proxy.dispose(),
    window.handle(UPDATES_CHANNEL, async (value, sender) => {
      const request = DesktopUpdateActionSchema.safeParse(value).data
      const current = await created
      if (!sender.mainFrame || !request || !current || owned.disposed) throw new Error('updates_unavailable')
      return current.run(request.action)
    }),
  )
  return {
    setProxy: (url) => proxy.set(url),
    get installPending() {
      return updater?.installPending ?? false
    },
    dispose: () => owned.dispose(),
  }
}
