import { HostMethods, type hostAreas } from './areas.generated.ts'

/** What the brain asks of the process that has the desktop: the tables of all files in `areas`. */
export { HostMethods }
export type HostMethods = typeof HostMethods

/** The same by area. */
export type HostAreas = typeof hostAreas
