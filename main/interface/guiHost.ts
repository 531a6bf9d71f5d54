import { GuiHostMethods } from '#contract/host/gui.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { createPeer } from '#contract/rpc/peer.ts'
import type { ParamsInput } from '#contract/rpc/tables.ts'
import type { BackgroundWire } from '#contract/wire/messages.ts'
import { Emitter } from '#platform/base/event.ts'
import type { FileFilter, Shell, ShellWindow } from '#platform/shell/api.ts'

import { teamExportFilename } from './teamExportFilename.ts'

export interface GuiHostOptions {
  shell: Shell
  window: Pick<ShellWindow, 'destroyed'>
  send: (message: BackgroundWire) => void
  takeSkillDrop: (dropId: string) => string[] | null
  setUpdateProxy: (url: string | null) => void
}

/** Does for the owner, which has no window, what the person should see in this one. */
export interface GuiHost {
  /** One message of the owner's calls. */
  receive(message: unknown): void
  dispose(): void
}

type PickRequest = ParamsInput<typeof GuiHostMethods, 'gui.pick'>

export function createGuiHost({ shell, window, send, takeSkillDrop, setUpdateProxy }: GuiHostOptions): GuiHost {
  const messages = new Emitter<unknown>()
  const lifetime = new AbortController()
  let busy = false

  const peer = createPeer(
    { post: (message) => send({ kind: 'gui', message }), onMessage: messages.event },
    { methods: GuiHostMethods, events: {} },
  )

  function assertOpen(): void {
    if (lifetime.signal.aborted || window.destroyed) throw new RpcError(RpcErrorCodes.closed, 'gui_offline')
  }

  /** One dialog at a time: a person answers one question after the other. */
  async function inDialog<Result>(show: () => Promise<Result>): Promise<Result> {
    assertOpen()
    if (busy) throw new RpcError(RpcErrorCodes.busy, 'gui_dialog_busy')
    busy = true
    try {
      return await show()
    } finally {
      busy = false
      assertOpen()
    }
  }

  peer.handle('gui.pick', (request) => inDialog(() => pick(shell, request)))
  peer.handle('gui.confirm', ({ title = shell.app.name, ...box }, { signal }) =>
    inDialog(async () => {
      const closing = AbortSignal.any([signal, lifetime.signal])
      return { response: await shell.dialogs.message({ kind: 'warning', title, ...box, signal: closing }) }
    }),
  )
  peer.handle('gui.openPath', async ({ path }) => {
    assertOpen()
    if (await shell.opener.openPath(path)) throw new RpcError(RpcErrorCodes.internal, 'path_open_failed')
    return null
  })
  peer.handle('gui.revealPath', async ({ path }) => {
    assertOpen()
    if (await shell.opener.revealPath(path)) throw new RpcError(RpcErrorCodes.internal, 'path_reveal_failed')
    return null
  })
  peer.handle('gui.openExternal', async ({ url }) => {
    assertOpen()
    const { username, password } = new URL(url)
    if (username || password) throw new RpcError(RpcErrorCodes.invalidParams, 'url_credentials')
    await shell.opener.openUrl(url)
    return null
  })
  peer.handle('gui.skills.takeDrop', ({ dropId }) => {
    assertOpen()
    return takeSkillDrop(dropId)
  })
  peer.handle('gui.updates.proxy', ({ url }) => {
    assertOpen()
    setUpdateProxy(url)
    return null
  })

  return {
    receive: (message) => messages.fire(message),
    dispose() {
      lifetime.abort()
      peer.dispose()
    },
  }
}

async function pick(shell: Shell, { kind, defaultName, defaultPath, filters }: PickRequest): Promise<string | null> {
  const team: FileFilter[] = [{ name: 'Vesk Bot', extensions: ['veskbot'] }]
  const chosenFilters: Partial<Record<PickRequest['kind'], FileFilter[]>> = {
    file: filters,
    'skill-import': [{ name: 'Skill (SKILL.md, .zip)', extensions: ['md', 'markdown', 'txt', 'zip'] }],
    'plugin-file': [{ name: 'Plugin or JSON', extensions: ['zip', 'json'] }],
    'team-open': team,
  }
  if (kind === 'team-save') {
    return (await shell.dialogs.save({ defaultPath: teamExportFilename(defaultName), filters: team })) ?? null
  }
  const folder = kind === 'folder' || kind === 'folder-create' || kind === 'plugin-folder'
  const offered = chosenFilters[kind]
  const paths = await shell.dialogs.open({
    kind: folder ? 'folder' : 'file',
    createFolder: kind === 'folder-create',
    ...(defaultPath !== undefined && { defaultPath }),
    ...(offered?.length && { filters: offered }),
  })
  return paths?.[0] ?? null
}
