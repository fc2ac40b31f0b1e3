import type { LayerDocumentBody, LayerNode, LayerSize } from '../../contract/layer-document'

const BACKGROUND_ID = 'background'
const TEXT_GROUP_ID = 'group-ai-text'
const OVERLAY_GROUP_ID = 'group-user-overlay'

/** The layers of a document before its first separation: the image and two empty groups. */
export function newBody(canvas: LayerSize, sourceAssetId: string): LayerDocumentBody {
  return {
    revision: 1,
    canvas,
    groups: { ai_text_group_id: TEXT_GROUP_ID, user_overlay_group_id: OVERLAY_GROUP_ID },
    background: { node_id: BACKGROUND_ID },
    nodes: [
      {
        ...wholeCanvas(canvas, BACKGROUND_ID, 'image', '背景'),
        locked: true,
        asset_id: sourceAssetId,
        image_scale_mode: 'fill',
      },
      wholeCanvas(canvas, TEXT_GROUP_ID, 'group', '文字图层'),
      wholeCanvas(canvas, OVERLAY_GROUP_ID, 'group', '用户图层'),
    ],
  }
}

function wholeCanvas(
  { width, height }: LayerSize,
  id: string,
  type: LayerNode['type'],
  name: string,
): LayerNode {
  return {
    id,
    type,
    name,
    x: 0,
    y: 0,
    width,
    height,
    rotation: 0,
    opacity: 1,
    visible: true,
    locked: false,
  }
}

/** Returns the body with its background image replaced. */
export function withBackground(body: LayerDocumentBody, assetId: string): LayerDocumentBody {
  return {
    ...body,
    nodes: body.nodes.map((node) =>
      node.id === body.background.node_id ? { ...node, asset_id: assetId } : node,
    ),
  }
}

/** Returns the body with these text layers replacing those of an earlier separation. */
export function withTexts(
  body: LayerDocumentBody,
  texts: (groupId: string) => LayerNode[],
): LayerDocumentBody {
  const groupId = body.groups.ai_text_group_id
  const old = new Set([groupId])
  // Parents precede their children in `nodes`.
  for (const node of body.nodes) if (node.parent_id && old.has(node.parent_id)) old.add(node.id)
  return {
    ...body,
    nodes: body.nodes
      .filter((node) => node.id === groupId || !old.has(node.id))
      .flatMap((node) => (node.id === groupId ? [node, ...texts(groupId)] : [node])),
  }
}
