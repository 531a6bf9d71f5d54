export { Connections as Screen } from './Connections.tsx'
