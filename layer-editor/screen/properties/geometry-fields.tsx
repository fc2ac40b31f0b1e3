/*
 * Builds a grid of number fields for a node's position, size, rotation and opacity from one table.
 * Each field reads its own value with `geometryValue` and commits through `setGeometry`, both
 * keyed by the field's name.
 */
import type { NodeId } from '../../../engine/document/records/node-id'
import { NumberField } from '../../../renderer/ui/fields/number-field'
import {
  type GeometryField,
  geometryValue,
  setGeometry,
} from '../../island/properties/set-geometry'
import { useIsland, useNodeValue } from '../island-context'

interface FieldOptions {
  field: GeometryField
  label: string
  min?: number
  max?: number
  suffix?: string
}

/**
 * Width and height can't be typed below 1, and opacity runs from 0 to 100 with a percent sign.
 * Position and rotation have no limits here, so negative numbers are allowed.
 */
const FIELDS: FieldOptions[] = [
  { field: 'x', label: 'X' },
  { field: 'y', label: 'Y' },
  { field: 'width', label: '宽', min: 1 },
  { field: 'height', label: '高', min: 1 },
  { field: 'rotation', label: '旋转' },
  { field: 'opacity', label: '不透明度', min: 0, max: 100, suffix: '%' },
]

export function GeometryFields({ nodeId }: { nodeId: NodeId }) {
  return (
    <div className="property-group">
      <div className="property-columns">
        {FIELDS.map((options) => (
          <GeometryNumberField key={options.field} nodeId={nodeId} {...options} />
        ))}
      </div>
    </div>
  )
}

function GeometryNumberField({ nodeId, field, ...options }: FieldOptions & { nodeId: NodeId }) {
  const island = useIsland()
  // Falls back to 0 when there is no value to read, so that the field always gets a number.
  const value = useNodeValue(nodeId, (node) => geometryValue(node, field)) ?? 0
  return (
    <NumberField
      {...options}
      prefix={options.label}
      value={value}
      onCommit={(typed) => setGeometry(island, field, typed, { nodeId })}
    />
  )
}
