/*
 * Answers requests about the program itself: its version, its data folder, its components, links
 * to open and newer releases. What stays the same is taken from the brain once, when the methods
 * are defined. Opening a folder or a page is left to `host`, which also gets the request's signal.
 */
import { PRODUCT_UPDATES } from '#contract/app/product.ts'

import { defineMethods } from '../handlers.ts'
import { checkUpdates } from './checkUpdates.ts'
import { listDependencies } from './dependencies.ts'
import { measureStorage } from './storage.ts'

/** Rises when a paired phone has to know more than before. */
const PHONE_COMPAT = 1

export const methods = defineMethods((brain) => {
  // `release` is the part before the first colon: `1.9.0:abc` gives `1.9.0`. If nothing stands
  // before the colon, the whole version is kept.
  const { host, dataDir, dataDirDisplayPath, version, platform } = brain
  // The build's version string goes on with the bundle's identity.
  const release = version.split(':', 1)[0] || version
  return {
    'app.getInfo': () => ({ version, platform, dataDir: dataDirDisplayPath ?? dataDir, veskVersion: release }),
    'app.openDataDir': async (_, { signal }) => {
      await host.revealPath({ path: dataDir, allowedRoots: [dataDir] }, signal)
      return null
    },
    'app.storageInfo': (_, { signal }) => measureStorage(dataDir, signal),
    'app.about': () => ({ version: release.slice(0, 60), phoneCompat: PHONE_COMPAT, platform }),
    'app.openFeedback': async ({ repository, title, description }, { signal }) => {
      // `URLSearchParams` encodes both texts, so an `&` or `#` in a description stays part of it.
      await host.openExternal(`https://github.com/${repository}/issues/new?${new URLSearchParams({ title, body: description }).toString()}`, signal)
      return null
    },
    'app.openLink': async ({ url }, { signal }) => {
      await host.openExternal(url, signal)
      return null
    },
    'app.dependencies': () => listDependencies(),
    'app.checkUpdates': (_, { signal }) => checkUpdates({ feed: PRODUCT_UPDATES, currentVersion: release, signal }),
  }
})
