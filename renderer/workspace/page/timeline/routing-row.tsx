/*
 * Shows the designer routing panel inside a designer's bubble and turns its buttons into workspace
 * operations. The evaluation, the extra text and the pending flag are read from the local
 * conversation. Nothing is drawn unless an evaluation exists and the workspace still waits for a
 * designer.
 */
import { isWaitingForDesigner } from '../../controller/selectors/job'
import { localConversation } from '../../controller/selectors/project'
import { useWorkspace, useWorkspaceOperations } from '../../controller/use-workspace'
import { DesignerRoutingPanel } from '../../conversation/designer-routing-panel'
import { DesignerRow } from '../../conversation/designer-row'
import { CurrentDesignerAvatar } from './current-designer-avatar'

/** The designer recommendations, while a choice is pending. */
export function RoutingRow() {
  const { evaluation, extraText, pending } = useWorkspace(
    (state) => localConversation(state).routing,
  )
  const isWaiting = useWorkspace(isWaitingForDesigner)
  const apiBaseUrl = useWorkspace((state) => state.apiBaseUrl)
  const operations = useWorkspaceOperations()
  // The service may have received a choice whose response was lost.
  if (!evaluation || !isWaiting) return null
  // The choice buttons share `chooseDesigner`. Continuing passes no recommendation, and direct
  // generation passes `undefined` first so that 'direct' lands in the second parameter.
  return (
    <DesignerRow avatar={<CurrentDesignerAvatar />} bubbleClassName="routing-bubble">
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
