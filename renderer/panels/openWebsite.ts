import { PRODUCT_WEBSITE } from '#contract/app/product.ts'

import type { BrainPeer } from '../base/rpc.ts'

/** Opens a page in the person's own browser: the product's home unless another one is given. */
export async function openWebsite(peer: BrainPeer | undefined, url = PRODUCT_WEBSITE): Promise<void> {
  if (!peer) throw new Error('app_offline')
  if (!url) throw new Error('website_unknown')
  await peer.call('app.openLink', { url })
}
