import { defineService } from '../../brain.ts'
import { runs } from '../../engine/runs.ts'
import { leaveFor } from './leave.ts'
import { placesOf } from './places.ts'

const REFUSED = 'This needs a permission that nobody can give yet, so nothing ran. / 这需要目前无法授予的权限，没有执行。'

/** Decides what Bots may do. */
export const services = defineService((brain) => {
  runs(brain).authorize = async ({ tool: { policy }, input }, run) => {
    const wants = (await policy?.wants?.(input, brain, run)) ?? {}
    const places = await placesOf(brain, run.request)
    const leave = await leaveFor(wants, places)
    const onlyReads = Object.keys(wants).every((kind) => kind === 'reads')
    const paths = await Promise.all((onlyReads ? wants.reads ?? [] : []).map((path) => leave.path(path)))
    const isAllowed = paths.length > 0 && paths.every((path) => ['workplace', 'readonly', 'own'].includes(places.of(path, 'read')))
    return isAllowed ? { allow: true, leave } : { allow: false, reason: REFUSED }
  }
  return {}
}, { isFirst: true })
