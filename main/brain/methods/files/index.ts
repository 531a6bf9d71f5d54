import { join } from 'node:path'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { defineMethods } from '../handlers.ts'

export const methods = defineMethods(({ store, host, dataDir }) => ({
  'files.open': async ({ botId, path }, { signal }) => {
    if (!store.bots.get(botId)) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_bot')
    const folders = store.workingFolders.list(botId).filter(({ location }) => location === undefined).map((folder) => folder.path)
    const request = { path, allowedRoots: [join(dataDir, 'bots', botId), ...folders] }
    // A Bot may have written it: what would run instead of being shown is left to the person.
    if (RUNS_WHEN_OPENED.test(path)) await host.revealPath(request, signal)
    else await host.openPath(request, signal)
    return { ok: true }
  },
}))

const RUNS_WHEN_OPENED =
  /\.(?:app|appimage|appref-ms|bat|bash|cmd|com|command|cpl|desktop|exe|fish|gadget|hta|inf|jar|jse?|ksh|lnk|mjs|msc|msi|msp|pif|pkg|pl|ps1|py|pyw|rb|reg|run|scf|scpt|scr|sh|terminal|tool|url|vbe?|vbs|webloc|workflow|wsf|wsh|zsh)$/i
