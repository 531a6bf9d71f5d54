import { type ConnectionsView, useNavigation } from '../base/navigation.ts'

/** Leads to a connection on the page of all connections, and from there back here. */
export function useOpenConnection(): (connection: ConnectionsView['connection'], tokens?: ConnectionsView['tokens']) => void {
  const { openPage, navigate } = useNavigation()
  return (connection, tokens) => {
    openPage('connectors')
    navigate({ name: 'connectors', ...(connection && { connection }), ...(tokens && { tokens }) })
  }
}
