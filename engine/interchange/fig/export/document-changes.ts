/*
 * Builds the node changes for the document and its canvases from one shared base of default
 * fields. Both builders spread `containerChange` first, so what they add wins over the base.
 */
import type { DocumentColorSpace } from '../../../document/records/color'
import type { GUID } from '../../kiwi/guid'
import type { NodeChange } from '../../kiwi/node-change'

function containerChange(guid: GUID, type: string, name: string): NodeChange {
  return {
    guid,
    type,
    name,
    visible: true,
    opacity: 1,
    phase: 'CREATED',
    transform: { m00: 1, m01: 0, m02: 0, m10: 0, m11: 1, m12: 0 },
    strokeWeight: 1,
    strokeAlign: 'CENTER',
    strokeJoin: 'MITER',
  }
}

export function documentNodeChange(
  guid: GUID,
  colorSpace: DocumentColorSpace = 'display-p3',
): NodeChange {
  return {
    ...containerChange(guid, 'DOCUMENT', 'Document'),
    documentColorProfile: colorSpace === 'display-p3' ? 'DISPLAY_P3' : 'SRGB',
  }
}

export function canvasNodeChange(
  guid: GUID,
  parentGuid: GUID,
  position: string,
  name: string,
  extraFields: NodeChange = {},
): NodeChange {
  // `extraFields` comes last, so a caller can replace any field set here, even `guid` or
  // `parentIndex`.
  return {
    ...containerChange(guid, 'CANVAS', name),
    parentIndex: { guid: parentGuid, position },
    pageType: 'DESIGN',
    ...extraFields,
  }
}
