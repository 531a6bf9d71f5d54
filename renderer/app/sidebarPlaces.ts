import { placeNames } from '../sidebar/Places.tsx'
import { screens } from './places.generated.ts'

/** The screens that the sidebar leads to. Small enough for the picture of the start, which shows them, too. */
export const sidebarPlaces = placeNames.filter((name) => Object.hasOwn(screens, name))
