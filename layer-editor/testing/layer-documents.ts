/*
 * Builds plain test fixtures for layer documents and their fonts. The node builders nest:
 * recognized text starts from a text layer, which starts from a generic layer. Each spreads the
 * caller's fields last, so a test names just what differs from the defaults. The document builder
 * then sorts the finished nodes into two groups by parent id, above a background image.
 */
import type { LayerFont } from '../../contract/font-manifest'
import type { LayerDocument, LayerNode, LayerSize } from '../../contract/layer-document'
import { assetContentUrl } from '../document/layer-asset-url'

export const BACKGROUND = 'background'
export const TEXT_GROUP = 'group-ai-text'
export const OVERLAY_GROUP = 'group-user-overlay'

/** A layer in the user's group. */
export function layerNode(
  id: string,
  type: LayerNode['type'],
  fields: Partial<LayerNode> = {},
): LayerNode {
  const box = { x: 10, y: 20, width: 300, height: 100 }
  return {
    id,
    type,
    name: id,
    parent_id: OVERLAY_GROUP,
    ...box,
    rotation: 0,
    opacity: 1,
    visible: true,
    locked: false,
    ...fields,
  }
}

export function layerFont(size: number, weight = 400) {
  return {
    family_id: 'noto-sans-sc',
    family: 'Noto Sans SC',
    size,
    weight,
    italic: false,
    fallback_used: false,
  }
}

/** A text with every field that the editor writes. */
export function textLayer(id: string, text: string, fields: Partial<LayerNode> = {}): LayerNode {
  // The caller's `fields` replace whole values and are not merged deeper: passing `font` drops the
  // 20-pixel default entirely, so build a complete one with `layerFont`.
  return layerNode(id, 'text', {
    text,
    font: layerFont(20),
    fill: '#112233',
    stroke: null,
    shadow: null,
    line_height: 1.2,
    letter_spacing: 0,
    text_align: 'left',
    text_align_vertical: 'top',
    text_decoration: 'none',
    style_runs: [],
    ...fields,
  })
}

export function recognizedText(
  id: string,
  text: string,
  fields: Partial<LayerNode> = {},
): LayerNode {
  // The parent id is what `layerDocument` sorts by, so overriding it in `fields` moves the text
  // out of the recognized group's run.
  return textLayer(id, text, {
    parent_id: TEXT_GROUP,
    recognition: { source: 'vision' },
    text_fit: 'done',
    ...fields,
  })
}

export interface DocumentOptions {
  /** The layers besides the background and the two groups. Each is listed after its group. */
  nodes?: LayerNode[]
  /**
   * False gives a document with no clean background: its URL, asset id and separation id are null,
   * and the background node shows "source" instead.
   */
  separated?: boolean
  canvas?: LayerSize
}

/** A document whose images are the assets "source" and "clean". */
export function layerDocument({
  nodes = [],
  separated = true,
  canvas = { width: 1000, height: 1000 },
}: DocumentOptions = {}): LayerDocument {
  // Spreading `canvas` after the position replaces the default 300 by 100 box, so the background
  // and both groups cover the whole canvas from 0, 0.
  const fixed = (id: string, type: LayerNode['type'], fields: Partial<LayerNode> = {}) => {
    // Drops the overlay group that `layerNode` assigns by default; otherwise the overlay group
    // would be its own parent.
    const { parent_id, ...node } = layerNode(id, type, { x: 0, y: 0, ...canvas, ...fields })
    return node
  }
  // Any other parent, or none, places a node after the overlay group. Order within each run is the
  // caller's.
  const isRecognized = (node: LayerNode) => node.parent_id === TEXT_GROUP
  return {
    id: 'document',
    revision: 5,
    project_id: 'project',
    project_name: '海报',
    project_kind: 'layer_edit',
    source_name: null,
    source_url: assetContentUrl('source'),
    source_asset_id: 'source',
    source_sha256: 'source-sha256',
    clean_background_url: separated ? assetContentUrl('clean') : null,
    clean_background_asset_id: separated ? 'clean' : null,
    stable_separation_id: separated ? 'separation' : null,
    status: 'ready',
    active_separation: null,
    separation_credits: 20,
    exports: [],
    canvas,
    document: {
      revision: 5,
      canvas,
      groups: { ai_text_group_id: TEXT_GROUP, user_overlay_group_id: OVERLAY_GROUP },
      background: { node_id: BACKGROUND },
      nodes: [
        fixed(BACKGROUND, 'image', {
          locked: true,
          asset_id: separated ? 'clean' : 'source',
          image_scale_mode: 'fill',
        }),
        fixed(TEXT_GROUP, 'group'),
        ...nodes.filter(isRecognized),
        fixed(OVERLAY_GROUP, 'group'),
        ...nodes.filter((node) => !isRecognized(node)),
      ],
    },
  }
}

/** A family whose files are at "family/weight/style". */
export function manifestFont(family: string, upright: number[], italic: number[] = []): LayerFont {
  // For family "Inter", weight 700 and style "italic", the URL is "Inter/700/italic".
  const source = (style: string) => (weight: number) => ({
    weight,
    style,
    url: `${family}/${weight}/${style}`,
    byte_length: 1,
    sha256: 'sha',
  })
  return {
    id: family.toLowerCase(),
    family,
    display_name: '',
    fallback: 'sans-serif',
    license: 'test',
    weights: [],
    sources: [...upright.map(source('normal')), ...italic.map(source('italic'))],
  }
}
