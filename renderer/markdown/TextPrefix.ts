import { createContext } from 'react'

/** Makes the names of places in a text unique in the window. */
export const TextPrefix = createContext('')
