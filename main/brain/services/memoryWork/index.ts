import { defineService } from '../../brain.ts'
import { Dreams } from './dreams.ts'
import { Extractions } from './extractions.ts'
import { Sorting } from './sorting.ts'

/** All that is done with memories while nobody talks. */
export const services = defineService((brain) => ({ extractions: new Extractions(brain), dreams: new Dreams(brain), sorting: new Sorting(brain) }))
