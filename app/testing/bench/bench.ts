/** Prints how long things take, each beside its floor: the least it could take, measured in the same run. */
import { startPlatform } from '../desktop/startPlatform'
import { benchAim } from './benchAim'
import { benchApiCall } from './benchApiCall'
import { benchBridge } from './benchBridge'
import { benchChats } from './benchChats'
import { benchConnections } from './benchConnections'
import { benchFirstKey } from './benchFirstKey'
import { benchMcpAnswer } from './benchMcpAnswer'
import { benchMessage } from './benchMessage'
import { benchOpening } from './benchOpening'
import { benchOverlay } from './benchOverlay'
import { benchPage } from './benchPage'
import { benchPicture } from './benchPicture'
import { benchPointer } from './benchPointer'
import { benchProjects } from './benchProjects'
import { benchReply } from './benchReply'
import { benchRunSaves } from './benchRunSaves'
import { benchSchedules } from './benchSchedules'
import { benchSiteWindow } from './benchSiteWindow'
import { benchStart } from './benchStart'
import { benchStoredChats } from './benchStoredChats'
import { printRow } from './measure'

printRow(
  ['time', 'floor', 'ratio'],
  'What takes this time',
  'What its floor is: the least that it could take',
)
await benchChats()
await benchRunSaves()
await benchProjects()
await benchSchedules()
await benchApiCall()
await benchConnections()
await benchMcpAnswer()
await benchStart()
await benchStoredChats()

const system = await startPlatform({}, { size: '3840x2160' })
await benchFirstKey(system)
await benchOpening(system)
await benchSiteWindow(system)
await benchBridge(system)
await benchPointer(system)
await benchPicture(system)
await benchOverlay(system)
await benchAim(system)
await benchMessage(system)
await benchReply(system)
await benchPage(system)
system.end()
process.exit()
