/*
 * Shows the editable properties of the selected layer, or a hint when none is selected.
 * `describeSelection` reduces the selection to an id and a type; the id is handed down to the
 * field groups, and the type decides whether the text groups appear. The groups read and write
 * their values themselves, while this panel decides which are shown and whether they are enabled.
 */
import type { NodeId } from '../../../engine/document/records/node-id'
import { InlineAlert } from '../../../renderer/ui/feedback/inline-alert'
import { canEditSelection } from '../../island/gates'
import type { Island } from '../../island/island'
import { needsReview } from '../../island/layer-list/review'
import { selectedNode } from '../../island/selection'
import { isProtected } from '../../island/structure/protected-nodes'
import { useIslandValue } from '../island-context'
import { SidePanel } from '../side-panel'
import { FillField } from './fill-field'
import { FontFields } from './font-fields'
import { GeometryFields } from './geometry-fields'
import './properties-panel.css'
import { TextContentField } from './text-content-field'
import { TextEffectFields } from './text-effect-fields'
import { TextStyleFields } from './text-style-fields'

export function PropertiesPanel() {
  const layer = useIslandValue(describeSelection)
  return (
    <SidePanel panel="properties" detail={layer?.type ?? '未选择'}>
      <div className="properties-body">
        {layer ? (
          // The key remounts the fields, which resets the previous layer's popovers and drafts.
          <LayerProperties key={layer.id} nodeId={layer.id} isText={layer.type === 'TEXT'} />
        ) : (
          <p className="property-group layer-editor-note">选择一个图层以编辑属性。</p>
        )}
      </div>
    </SidePanel>
  )
}

function describeSelection(island: Island) {
  const node = selectedNode(island)
  // Just these two values are picked, so the result stays equal in content while the layer's other
  // properties are edited.
  return node && { id: node.id, type: node.type }
}

function LayerProperties({ nodeId, isText }: { nodeId: NodeId; isText: boolean }) {
  // A disabled fieldset disables the native form controls inside it, so the groups below need no
  // check of their own.
  const canEdit = useIslandValue(canEditSelection)
  // Controls the notice alone. Whether the fields are disabled depends on `canEditSelection`.
  const showsProtection = useIslandValue((island) => isProtected(island, nodeId))
  // The warning sits inside the text branch, so a layer of another type doesn't show it even when
  // this is true.
  const showsReview = useIslandValue((island) => needsReview(island, nodeId))
  return (
    <fieldset disabled={!canEdit}>
      {showsProtection && (
        <p className="property-group layer-editor-note">
          这是受保护结构，不能移动、删除或替换；固定分组仍可在图层树中锁定或隐藏。
        </p>
      )}
      <GeometryFields nodeId={nodeId} />
      <FillField nodeId={nodeId} />
      {isText && (
        <>
          <TextEffectFields nodeId={nodeId} />
          <div className="property-group">
            <TextContentField />
            <FontFields nodeId={nodeId} />
            <TextStyleFields nodeId={nodeId} />
            {showsReview && (
              <InlineAlert tone="warning">
                此文字层需要校对，请对照原图检查文字、位置和字体。
              </InlineAlert>
            )}
          </div>
        </>
      )}
    </fieldset>
  )
}
