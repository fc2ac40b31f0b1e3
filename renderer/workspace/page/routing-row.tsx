/*
 * Connects the routing part of the local conversation to the panel in which a designer is chosen.
 * The panel's three ways forward end in the same operation, chooseDesigner: with a recommendation,
 * with no argument to continue, or with the mode 'direct' and no recommendation. Extra text goes
 * back to the workspace state on each edit and returns from there as a prop.
 */
import { localConversation } from '../controller/select-project'
import { useWorkspace, useWorkspaceOperations } from '../controller/use-workspace'
import { DesignerRoutingPanel } from '../conversation/designer-routing-panel'
import { DesignerRow } from '../conversation/designer-row'
import { ShownDesignerAvatar } from './shown-designer-avatar'

/** The choice of a designer, while there is one to make. */
export function RoutingRow() {
  const { evaluation, extraText, pending } = useWorkspace(
    (state) => localConversation(state).routing,
  )
  const apiBaseUrl = useWorkspace((state) => state.apiBaseUrl)
  const operations = useWorkspaceOperations()
  // Without an evaluation there is nothing to choose from. The return comes after the hooks
  // because React needs them to run in the same order on each render.
  if (!evaluation) return null
  return (
    <DesignerRow avatar={<ShownDesignerAvatar />} bubbleClassName="routing-bubble">
      <DesignerRoutingPanel
        evaluation={evaluation}
        apiBaseUrl={apiBaseUrl}
        extra={extraText}
        pending={pending}
        onExtraChange={operations.editRoutingExtra}
        onChoose={(recommendation) => operations.chooseDesigner(recommendation)}
        onContinue={() => operations.chooseDesigner()}
        onDirectGenerate={() => operations.chooseDesigner(undefined, 'direct')}
        onRerun={operations.rerunDesignerRouting}
      />
    </DesignerRow>
  )
}
