import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'
import { datetime } from '../common/time.ts'
import { ConnectorFailureCodeSchema } from './connector.ts'

/** What the brain goes on with after a method has answered. Of two records of one operation, the higher revision holds. */
export const ConnectorOperationSchema = z.strictObject({
  id: IdSchema,
  installationId: IdSchema,
  /** Null when it is about the whole installation. */
  connectorId: IdSchema.nullable(),
  kind: z.enum(['enable', 'disable', 'restart', 'disconnect', 'uninstall']),
  state: z.enum(['pending', 'running', 'stopping', 'done', 'error', 'cancelled']),
  /** The step at work, with the text "connectors.phase.PHASE". While calls are "draining", a start can't be stopped any more. */
  phase: z.enum(['waiting', 'draining', 'stopping', 'starting', 'connecting', 'removing', 'finished']),
  failureCode: ConnectorFailureCodeSchema.nullable(),
  revision: countSchema,
  createdAt: datetime,
})
export type ConnectorOperation = z.infer<typeof ConnectorOperationSchema>

export const operationPending = ({ state }: Pick<ConnectorOperation, 'state'>): boolean => state === 'pending' || state === 'running' || state === 'stopping'

/** The answer of whatever begins an operation. */
export const operationStarted = z.strictObject({ operationId: IdSchema })
