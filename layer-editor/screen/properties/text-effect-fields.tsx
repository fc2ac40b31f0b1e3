/*
 * Renders the stroke and shadow controls of one text node. Each section reads its effect from the
 * node with useNodeValue and uses that one value twice: it ticks the checkbox and decides whether
 * the detailed fields exist at all. Edits go out through setters that take the island, and no
 * section keeps a copy of the effect in component state, so what is shown follows the document.
 */
import type { NodeId } from '../../../engine/document/records/node-id'
import { Checkbox } from '../../../renderer/ui/fields/checkbox'
import { NumberField } from '../../../renderer/ui/fields/number-field'
import { paintColor } from '../../document/layer-color'
import { findVisibleShadow, findVisibleStroke } from '../../document/write-layer-node'
import {
  setShadowBlur,
  setShadowColor,
  setShadowEnabled,
  setShadowOffset,
} from '../../island/properties/text-shadow'
import {
  setStrokeColor,
  setStrokeEnabled,
  setStrokeWidth,
} from '../../island/properties/text-stroke'
import { toPickerColor } from '../../text-style/picker-color'
import { LayerColorPicker } from '../color-picker/layer-color-picker'
import { useIsland, useNodeValue } from '../island-context'

/**
 * Each axis serves as the key into shadow.offset, as the argument of setShadowOffset and,
 * upper-cased, as the field's prefix. The const assertion keeps 'x' and 'y' as literal types,
 * which the lookup needs.
 */
const OFFSET_FIELDS = [
  ['x', '阴影横向偏移'],
  ['y', '阴影纵向偏移'],
] as const

export function TextEffectFields({ nodeId }: { nodeId: NodeId }) {
  return (
    <fieldset className="property-group" aria-label="文字描边和阴影">
      <StrokeFields nodeId={nodeId} />
      <ShadowFields nodeId={nodeId} />
    </fieldset>
  )
}

/**
 * The checkbox passes no node to its setter, while color and width edits name nodeId. The picker's
 * coalesceKey must be forwarded with each color; the width field has no such key because it
 * reports only committed values.
 */
function StrokeFields({ nodeId }: { nodeId: NodeId }) {
  const island = useIsland()
  // An undefined result unchecks the box and unmounts the color and width fields, so the code
  // below can read stroke.weight without a fallback.
  const stroke = useNodeValue(nodeId, findVisibleStroke)
  return (
    <>
      <Checkbox
        size="compact"
        aria-label="启用描边"
        checked={stroke !== undefined}
        onChange={({ target }) => setStrokeEnabled(island, target.checked)}
      >
        描边
      </Checkbox>
      {stroke && (
        <>
          <LayerColorPicker
            title="描边"
            value={toPickerColor(paintColor(stroke))}
            onChange={(color, coalesceKey) =>
              setStrokeColor(island, color, { nodeId, coalesceKey })
            }
          />
          <div className="property-columns">
            <NumberField
              label="描边宽度"
              prefix="宽度"
              min={0}
              step={0.5}
              value={stroke.weight}
              onCommit={(width) => setStrokeWidth(island, width, { nodeId })}
            />
          </div>
        </>
      )}
    </>
  )
}

/**
 * Follows the same pattern as StrokeFields. Blur has a minimum of 0, but the offsets have none,
 * because a negative offset is valid and moves the shadow the opposite way.
 */
function ShadowFields({ nodeId }: { nodeId: NodeId }) {
  const island = useIsland()
  const shadow = useNodeValue(nodeId, findVisibleShadow)
  return (
    <>
      <Checkbox
        size="compact"
        aria-label="启用阴影"
        checked={shadow !== undefined}
        onChange={({ target }) => setShadowEnabled(island, target.checked)}
      >
        阴影
      </Checkbox>
      {shadow && (
        <>
          <LayerColorPicker
            title="阴影"
            value={toPickerColor(shadow.color)}
            onChange={(color, coalesceKey) =>
              setShadowColor(island, color, { nodeId, coalesceKey })
            }
          />
          <div className="property-columns" data-columns="3">
            <NumberField
              label="阴影模糊"
              prefix="模糊"
              min={0}
              value={shadow.radius}
              onCommit={(blur) => setShadowBlur(island, blur, { nodeId })}
            />
            {OFFSET_FIELDS.map(([axis, label]) => (
              <NumberField
                key={axis}
                label={label}
                prefix={axis.toUpperCase()}
                value={shadow.offset[axis]}
                onCommit={(offset) => setShadowOffset(island, axis, offset, { nodeId })}
              />
            ))}
          </div>
        </>
      )}
    </>
  )
}
