/*
 * Connects a brain's calls about staying awake, the tray and idleness with the host's services.
 * The launch's epoch goes along with leases and tray updates, so that the routine host can refuse
 * a brain that has been replaced.
 */
import { answerHost } from '../host.ts'
import { remoteKeepAwake } from './remoteKeepAwake.ts'

export const methods = answerHost<'power'>((host, launch) => {
  const { routines, shell } = host
  const { epoch } = launch
  const keepAwakeRemotely = remoteKeepAwake(host, launch)
  return {
    'host.keepAwake': (request) => routines.keepAwake(epoch, request),
    'host.remote.keepAwake': ({ enabled }) => keepAwakeRemotely(enabled),
    'host.backgroundState': () => host.backgroundState(),
    'tray.update': (update) => {
      routines.updateTray(epoch, update)
      return null
    },
    'host.memoryDreamActivity': async () => {
      const idleSeconds = await shell.power.idleSeconds()
      // Zero idle seconds is a real answer; only undefined becomes null.
      return idleSeconds === undefined ? null : { idleSeconds, supply: routines.powerSupply }
    },
  }
})
