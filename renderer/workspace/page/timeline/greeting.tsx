/*
 * Opens a brief that has no project yet. It distinguishes three cases in order: a designer was
 * found and greets the user, an id is set but no designer is known for it, or no designer was
 * chosen at all, which shows an error.
 */
import { InlineAlert } from '../../../ui/feedback/inline-alert'
import { selectedDesigner } from '../../controller/selectors/project'
import { useWorkspace } from '../../controller/use-workspace'
import { DesignerRow } from '../../conversation/designer-row'
import { CurrentDesignerAvatar } from './current-designer-avatar'

/** The designer's opening message for a new brief. */
export function Greeting() {
  // Both checks are needed: a projectId without a loaded project means that an existing project is
  // still to come.
  const isNewBrief = useWorkspace((state) => !state.projectId && !state.runtime.project)
  const designer = useWorkspace(selectedDesigner)
  const hasDesignerId = useWorkspace((state) => state.designerId !== '')
  if (!isNewBrief) return null
  // A missing or blank opening message is replaced by a standard greeting.
  if (designer) {
    return (
      <DesignerRow avatar={<CurrentDesignerAvatar />} variant="speech">
        <p>{designer.opening_message || '你好，我会先理解 Brief，再给出 1 个最优创意方向。'}</p>
      </DesignerRow>
    )
  }
  // With an id but no designer nothing is shown, since the designers may not have loaded yet and
  // the error would be wrong.
  if (hasDesignerId) return null
  return (
    // The error is delayed because the designers may still be loading.
    <div className="ov-delayed">
      <InlineAlert tone="error" plain>
        请从首页或工作台选择设计师后进入。
      </InlineAlert>
    </div>
  )
}
