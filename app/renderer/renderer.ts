import type { DesktopAgent } from '../shared/ipc'
import { installRendererErrorReporting } from './rendererErrors'

declare const desktopAgent: DesktopAgent

installRendererErrorReporting(desktopAgent)
