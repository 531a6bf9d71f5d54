import { createContext } from 'react'

/** Opens a file that a text names, where it names one that is known. */
export type FileOpener = (name: string) => (() => void) | undefined

export const FileNamesContext = createContext<FileOpener | undefined>(undefined)
