import { createContext, useContext } from 'react'

/** Whether a control is drawn inside a menu, where it looks like one of its entries. */
export const InPopupMenu = createContext(false)

export const useInPopupMenu = (): boolean => useContext(InPopupMenu)
