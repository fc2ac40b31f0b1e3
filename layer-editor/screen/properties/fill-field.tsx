/*
 * Lets the user change the fill colour through the colour picker, and renders nothing when
 * `fillControl` gives no value. The picker's coalesce key goes on to `setFillColor` together with
 * the node's id, so the picker decides which changes share a key.
 */
import type { NodeId } from '../../../engine/document/records/node-id'
import { fillControl, setFillColor } from '../../island/properties/fill-color'
import { LayerColorPicker } from '../color-picker/layer-color-picker'
import { useIsland, useIslandValue } from '../island-context'

export function FillField({ nodeId }: { nodeId: NodeId }) {
  const island = useIsland()
  const fill = useIslandValue(fillControl)
  if (!fill) return null
  return (
    <div className="property-group">
      <span className="layer-editor-note">填充颜色</span>
      <LayerColorPicker
        title="填充"
        value={fill}
        mixedColors={fill.mixedColors}
        onChange={(color, coalesceKey) => setFillColor(island, color, { nodeId, coalesceKey })}
      />
    </div>
  )
}
