import type { Role } from '../role.ts'
import { assistant } from './assistant.ts'
import { codeReviewer } from './codeReviewer.ts'
import { dataAnalyst } from './dataAnalyst.ts'
import { editor } from './editor.ts'
import { everydayPlanner } from './everydayPlanner.ts'
import { faultFinder } from './faultFinder.ts'
import { interfaceDesigner } from './interfaceDesigner.ts'
import { minuteTaker } from './minuteTaker.ts'
import { paperReader } from './paperReader.ts'
import { productManager } from './productManager.ts'
import { projectPlanner } from './projectPlanner.ts'
import { researcher } from './researcher.ts'
import { softwareDeveloper } from './softwareDeveloper.ts'
import { thinkingPartner } from './thinkingPartner.ts'
import { translator } from './translator.ts'
import { tutor } from './tutor.ts'
import { userResearcher } from './userResearcher.ts'
import { writer } from './writer.ts'

/** In the order in which people see them. */
export const roles: readonly Role[] = [
  softwareDeveloper, codeReviewer, faultFinder,
  productManager, interfaceDesigner, userResearcher,
  dataAnalyst, researcher, paperReader,
  writer, editor, translator,
  assistant, minuteTaker, projectPlanner,
  tutor, thinkingPartner, everydayPlanner,
]
