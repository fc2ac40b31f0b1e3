import { rotatedNodeEdges } from '../../../document/geometry/bounds'
import { absoluteBoxOrigin, parentOf } from '../../../document/geometry/node-transform'
import { rotatePoint, toRadians } from '../../../document/geometry/rotation'
import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { NodeId } from '../../../document/records/node-id'
import type { PagePoint } from '../../../document/records/point'
import type { NodeLookup, SceneNode, SceneNodeType } from '../../../document/records/scene-node'
import type { WorldViewport } from '../../scene/camera'

export interface LabelEntry {
  nodeId: NodeId
  /** `absX` and `absY` are the top-left corner of the node's upright box on the page. */
  absX: number
  absY: number
  /** The box's rotation about its center, in degrees. */
  rotation: number
}

export interface SectionEntry extends LabelEntry {
  /** Whether the section lies inside another section. */
  nested: boolean
  /** The top-left corner of the rotated box. */
  corner: PagePoint
}

interface ComponentEntry extends LabelEntry {
  parentType: SceneNodeType
}

export type WithNode<Entry extends LabelEntry> = Entry & { node: SceneNode }

interface PageLabels {
  sections: SectionEntry[]
  /** The components that show a label. */
  components: ComponentEntry[]
  /** Every component, each after its descendants. */
  componentsAtAnyDepth: LabelEntry[]
}

const noLabels = (): PageLabels => ({ sections: [], components: [], componentsAtAnyDepth: [] })

/** Whether the frames and components directly inside this node show their names. */
export function showsChildLabels({ type }: SceneNode): boolean {
  return type === 'CANVAS' || type === 'SECTION'
}

/** How far the node's box is rotated on the page. Flips don't count: they leave a box as it is. */
function boxRotation(node: SceneNode, graph: NodeLookup): number {
  let degrees = 0
  for (let each: SceneNode | undefined = node; each; each = parentOf(each, graph)) {
    degrees += each.rotation
    if (each.flipX !== each.flipY) degrees = -degrees
  }
  return degrees
}

function labelEntry(node: SceneNode, graph: NodeLookup): LabelEntry {
  const { x, y } = absoluteBoxOrigin(node, graph)
  return { nodeId: node.id, absX: x, absY: y, rotation: boxRotation(node, graph) }
}

function sectionEntry(node: SceneNode, graph: NodeLookup, nested: boolean): SectionEntry {
  const entry = labelEntry(node, graph)
  const { absX, absY, rotation } = entry
  const [centerX, centerY] = [absX + node.width / 2, absY + node.height / 2]
  const corner = rotatePoint(absX, absY, centerX, centerY, toRadians(rotation))
  return { ...entry, nested, corner }
}

function collectLabels(graph: NodeLookup, pageId: NodeId): PageLabels {
  const labels = noLabels()
  function visit(parent: SceneNode, nested: boolean): void {
    for (const nodeId of parent.childIds) {
      const node = graph.getNode(nodeId)
      if (!node?.visible) continue
      const isSection = node.type === 'SECTION'
      const isComponent = node.type === 'COMPONENT' || node.type === 'COMPONENT_SET'
      const component = isComponent && labelEntry(node, graph)
      if (isSection) labels.sections.push(sectionEntry(node, graph, nested))
      if (component && showsChildLabels(parent))
        labels.components.push({ ...component, parentType: parent.type })
      if (node.childIds.length > 0) visit(node, nested || isSection)
      if (component) labels.componentsAtAnyDepth.push(component)
    }
  }
  const page = graph.getNode(pageId)
  if (page) visit(page, false)
  return labels
}

function entriesInView<Entry extends LabelEntry>(
  graph: NodeLookup,
  entries: readonly Entry[],
  { x, y, w, h }: WorldViewport,
): WithNode<Entry>[] {
  return entries.flatMap((entry) => {
    const { absX, absY, rotation } = entry
    const node = graph.getNode(entry.nodeId)
    if (!node) return []
    const { left, right, top, bottom } = rotatedNodeEdges(
      absX,
      absY,
      node.width,
      node.height,
      rotation,
    )
    return left <= x + w && top <= y + h && right >= x && bottom >= y ? { ...entry, node } : []
  })
}

/** Caches section and component positions, so that drawing and hit tests don't walk the page. */
export class LabelCache {
  private labels = noLabels()
  private cachedSceneVersion = -1
  private cachedPositionPreviewVersion = -1
  private cachedPageId: NodeId | null = null

  /** Rebuilds the lists unless the page and both versions are those of the last call. */
  update(
    graph: SceneGraph,
    pageId: NodeId | null,
    sceneVersion: number,
    positionPreviewVersion = graph.positionPreviewVersion,
  ): void {
    const shownPageId = pageId ?? graph.rootId
    if (
      shownPageId === this.cachedPageId &&
      sceneVersion === this.cachedSceneVersion &&
      positionPreviewVersion === this.cachedPositionPreviewVersion
    ) {
      return
    }
    this.labels = collectLabels(graph, shownPageId)
    this.cachedPageId = shownPageId
    this.cachedSceneVersion = sceneVersion
    this.cachedPositionPreviewVersion = positionPreviewVersion
  }

  invalidate(): void {
    this.labels = noLabels()
    this.cachedPageId = null
    this.cachedSceneVersion = -1
    this.cachedPositionPreviewVersion = -1
  }

  getSections(graph: NodeLookup, viewport: WorldViewport): WithNode<SectionEntry>[] {
    return entriesInView(graph, this.labels.sections, viewport)
  }

  getComponents(graph: NodeLookup, viewport: WorldViewport): WithNode<ComponentEntry>[] {
    return entriesInView(graph, this.labels.components, viewport)
  }

  getAllSections(): readonly SectionEntry[] {
    return this.labels.sections
  }

  getAllComponents(): readonly ComponentEntry[] {
    return this.labels.components
  }

  /** Walks the page only when it isn't the cached one, as on a canvas that draws no overlays. */
  getComponentsAtAnyDepth(graph: NodeLookup, pageId: NodeId): readonly LabelEntry[] {
    const labels = pageId === this.cachedPageId ? this.labels : collectLabels(graph, pageId)
    return labels.componentsAtAnyDepth
  }
}
