export interface RegistrationScope {
  dev: boolean
  env: NodeJS.ProcessEnv
}

/**
 * Why this process registers nothing with the desktop, if so. A development build, or a data folder of its own, must
 * not take over the links and login items of the installed application.
 */
export function desktopRegistrationSkipReason({ dev, env }: RegistrationScope): 'development' | 'separate_data_dir' | undefined {
  if (dev) return 'development'
  return env.VESKBOT_DATA_DIR === undefined ? undefined : 'separate_data_dir'
}

function loginItemSyncEnabled(scope: RegistrationScope): boolean {
  return desktopRegistrationSkipReason(scope) === undefined
}

/** Hands the wanted start-at-login flag on, or does nothing where this process may not register. */
export function createLoginItemSync(
  scope: RegistrationScope,
  synchronize: (openAtLogin: boolean) => Promise<void>,
): (openAtLogin: boolean) => Promise<void> {
  return loginItemSyncEnabled(scope) ? synchronize : async () => {}
}

/** The environment with which interface and owner start each other, so that both land on one data folder. */
export function desktopLaunchEnvironment(scope: RegistrationScope, dataDir: string, dataDirDisplayPath?: string): NodeJS.ProcessEnv {
  return {
    ...scope.env,
    ...(!loginItemSyncEnabled(scope) && { VESKBOT_DATA_DIR: dataDir }),
    ...(dataDirDisplayPath && dataDirDisplayPath !== dataDir && { VESKBOT_DATA_DIR_DISPLAY_PATH: dataDirDisplayPath }),
  }
}
