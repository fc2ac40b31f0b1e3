import { WorkspaceProvider } from '../controller/workspace-provider'
import { WorkspacePage } from './workspace-page'

/** The page that takes a project from its brief to the delivered images. */
export function AgentWorkspace() {
  return (
    <WorkspaceProvider>
      <WorkspacePage />
    </WorkspaceProvider>
  )
}
