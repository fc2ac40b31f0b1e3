import { Button } from '../../renderer/ui/button'
import { InlineAlert } from '../../renderer/ui/feedback/inline-alert'
import { inConflict } from '../island/gates'
import { alertText } from '../island/notice'
import { useIslandState, useIslandValue } from './island-context'

/** Floats over the canvas: in the page's flow it would move the tools from under the pointer. */
export function AlertBar() {
  const text = useIslandValue(alertText)
  const isSaveError = useIslandState((state) => state.saveErrorText !== '')
  const canReload = useIslandValue(inConflict)
  if (!text) return null
  return (
    <div className="layer-alert-bar stage-card">
      <InlineAlert tone={isSaveError ? 'error' : 'warning'}>
        {text}
        {canReload && (
          <Button size="compact" onClick={() => location.reload()}>
            刷新文档
          </Button>
        )}
      </InlineAlert>
    </div>
  )
}
