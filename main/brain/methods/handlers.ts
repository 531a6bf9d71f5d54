import type { Methods } from '#contract/methods.ts'
import type { Handler } from '#contract/rpc/requests.ts'
import type { Name } from '#contract/rpc/tables.ts'

import type { Brain } from '../brain.ts'

export type MethodName = Name<typeof Methods>
export type Handlers = { readonly [Method in MethodName]?: Handler<typeof Methods, Method> }

/** The methods of one namespace, as the folder's `index.ts` exports them under the name `methods`. */
export const defineMethods = <Served extends Handlers>(create: (brain: Brain) => Served): ((brain: Brain) => Served) => create
