import { createContext, use } from 'react'

/** What the cards of plans can do in the conversation that they stand in; elsewhere they only decide. */
export interface PlanLink {
  /** Tells the coordinator what is to be another way; false when it was not sent. */
  sendChanges?: ((text: string) => Promise<boolean>) | undefined
  /** Adds a text to what is written. */
  fill?: ((text: string) => void) | undefined
}

export const PlanLinkContext = createContext<PlanLink>({})
export const usePlanLink = (): PlanLink => use(PlanLinkContext)
