import { useNavigation } from '../base/navigation.ts'
import { AuditLog } from './AuditLog.tsx'

export function Screen() {
  const { view } = useNavigation()
  const { auditBotId, auditGroupId } = view.name === 'audit' ? view : {}
  // Another Bot or group is another page.
  return <AuditLog key={`${auditBotId}/${auditGroupId}`} initialBotId={auditBotId} groupId={auditGroupId} />
}
