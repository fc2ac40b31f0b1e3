import { WorkspaceProvider } from '../controller/workspace-provider'
import { WorkspacePage } from './workspace-page'

/** The page where a commission goes from its brief to the delivered images. */
export function AgentWorkspace() {
  return (
    <WorkspaceProvider>
      <WorkspacePage />
    </WorkspaceProvider>
  )
}
