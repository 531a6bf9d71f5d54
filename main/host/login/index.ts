/*
 * Answers `host.setLoginItem` by handing the wish, through `createLoginItemSync`, to a LoginItem
 * over this platform's store. What the system then really holds goes to the host as
 * `login-item-state`, and is offered again when the host is ready.
 */
import { createLoginItemSync } from '../../startup/registrationScope.ts'
import { answerHost, defineHostService } from '../host.ts'
import { LoginItem } from './loginItem.ts'
import { loginItemStore } from './loginItemStore.ts'

const loginItem = defineHostService((host) => {
  const { shell, originalEnv, logger } = host
  const store = loginItemStore(process.platform, shell.app.executable, originalEnv)
  const item = new LoginItem(store, logger, (openAtLogin) => host.tell({ type: 'login-item-state', openAtLogin }))
  host.onReady(() => item.apply())
  host.onStop(() => item.settled())
  return item
})

export const methods = answerHost<'login'>((host) => {
  const { dev, originalEnv: env, logger } = host
  const setLoginItem = createLoginItemSync({ dev, env }, (openAtLogin) => loginItem(host).request(openAtLogin))
  return {
    'host.setLoginItem': async ({ openAtLogin }) => {
      // When this rejects, the audit line is skipped and the caller gets the error.
      await setLoginItem(openAtLogin)
      logger.info(`audit host.setLoginItem openAtLogin=${openAtLogin}`)
      return null
    },
  }
})
