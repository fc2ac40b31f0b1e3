import { DesignerAvatar } from '../../../images/designer-avatar'
import { currentDesigner } from '../../controller/selectors/project'
import { useWorkspace } from '../../controller/use-workspace'

/** The avatar of the project's designer, or of the one selected for a new brief. */
export function CurrentDesignerAvatar() {
  const designer = useWorkspace(currentDesigner)
  const apiBaseUrl = useWorkspace((state) => state.apiBaseUrl)
  return <DesignerAvatar designer={designer} apiBaseUrl={apiBaseUrl} />
}
