import { DesignerAvatar } from '../../images/designer-avatar'
import { shownDesigner } from '../controller/select-project'
import { useWorkspace } from '../controller/use-workspace'

/** The designer of the project, or the one whom a new brief goes to. */
export function ShownDesignerAvatar() {
  const designer = useWorkspace(shownDesigner)
  const apiBaseUrl = useWorkspace((state) => state.apiBaseUrl)
  return <DesignerAvatar designer={designer} apiBaseUrl={apiBaseUrl} />
}
