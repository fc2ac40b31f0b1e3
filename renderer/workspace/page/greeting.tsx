/*
 * Greets the user in an empty workspace with the chosen designer's opening words, or a general
 * sentence if there are none. Without a designer it asks for one, after a delay.
 */
import { InlineAlert } from '../../ui/inline-alert'
import { chosenDesigner } from '../controller/select-project'
import { useWorkspace } from '../controller/use-workspace'
import { DesignerRow } from '../conversation/designer-row'
import { ShownDesignerAvatar } from './shown-designer-avatar'

/** How a designer receives a new brief. */
export function Greeting() {
  // A project id alone ends the greeting, so it does not flash up before that project has loaded.
  const newBrief = useWorkspace((state) => !state.projectId && !state.runtime.project)
  const designer = useWorkspace(chosenDesigner)
  const designerNamed = useWorkspace((state) => state.designerId !== '')
  if (!newBrief) return null
  if (designer) {
    return (
      <DesignerRow avatar={<ShownDesignerAvatar />} look="speech">
        <p>{designer.opening_message || '你好，我会先理解 Brief，再给出 1 个最优创意方向。'}</p>
      </DesignerRow>
    )
  }
  // An id whose designer is not found shows nothing, because the user has already made a choice.
  if (designerNamed) return null
  return (
    // The designers may be on their way.
    <div className="ov-delayed">
      <InlineAlert tone="error" plain>
        请从首页或工作台选择设计师后进入。
      </InlineAlert>
    </div>
  )
}
