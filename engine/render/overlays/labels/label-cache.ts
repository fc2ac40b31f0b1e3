import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { NodeId } from '../../../document/records/node-id'
import type { NodeLookup, SceneNode, SceneNodeType } from '../../../document/records/scene-node'
import type { WorldViewport } from '../../scene/camera'

/** A node's top-left corner on the page, ignoring rotations and flips. */
export interface LabelEntry {
  nodeId: NodeId
  absX: number
  absY: number
}

export interface SectionEntry extends LabelEntry {
  /** It lies inside another section. */
  nested: boolean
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

function collectLabels(graph: NodeLookup, pageId: NodeId): PageLabels {
  const labels = noLabels()
  function visit(parent: SceneNode, parentX: number, parentY: number, nested: boolean): void {
    for (const nodeId of parent.childIds) {
      const node = graph.getNode(nodeId)
      if (!node?.visible) continue
      const absX = parentX + node.x
      const absY = parentY + node.y
      const isSection = node.type === 'SECTION'
      const isComponent = node.type === 'COMPONENT' || node.type === 'COMPONENT_SET'
      if (isSection) labels.sections.push({ nodeId, absX, absY, nested })
      if (isComponent && showsChildLabels(parent))
        labels.components.push({ nodeId, absX, absY, parentType: parent.type })
      if (node.childIds.length > 0) visit(node, absX, absY, nested || isSection)
      if (isComponent) labels.componentsAtAnyDepth.push({ nodeId, absX, absY })
    }
  }
  const page = graph.getNode(pageId)
  if (page) visit(page, 0, 0, false)
  return labels
}

function entriesInView<Entry extends LabelEntry>(
  graph: NodeLookup,
  entries: readonly Entry[],
  { x, y, w, h }: WorldViewport,
): WithNode<Entry>[] {
  return entries.flatMap((entry) => {
    const { absX, absY } = entry
    const node = graph.getNode(entry.nodeId)
    if (!node || absX > x + w || absY > y + h) return []
    return absX + node.width >= x && absY + node.height >= y ? { ...entry, node } : []
  })
}

/** Where a page's sections and components stand, so that frames and hit tests don't walk the tree. */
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
