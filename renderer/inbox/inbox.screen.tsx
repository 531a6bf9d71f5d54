export { Inbox as Screen } from './Inbox.tsx'
