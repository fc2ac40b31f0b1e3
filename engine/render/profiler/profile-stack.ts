import type { NodeId } from '../../document/records/node-id'

/** The time spent on one node, in milliseconds since the start of the capture. */
export interface NodeProfile {
  nodeId: NodeId
  name: string
  type: string
  depth: number
  startTime: number
  endTime: number
  /** The node's time without its children's. */
  selfTime: number
  drawCalls: number
  culled: boolean
  children: NodeProfile[]
}

/** Builds a tree of node profiles from nested `begin` and `end` calls. */
export class ProfileStack {
  roots: NodeProfile[] = []
  frameStart = 0
  private stack: NodeProfile[] = []

  constructor(private readonly now: () => number) {}

  begin(nodeId: NodeId, name: string, type: string, culled: boolean): void {
    this.stack.push({
      nodeId,
      name,
      type,
      depth: this.stack.length,
      startTime: this.now() - this.frameStart,
      endTime: 0,
      selfTime: 0,
      drawCalls: 0,
      culled,
      children: [],
    })
  }

  end(drawCalls: number): void {
    const entry = this.stack.pop()
    if (!entry) return
    entry.endTime = this.now() - this.frameStart
    entry.drawCalls = drawCalls
    entry.selfTime = entry.children.reduce((time, child) => time - duration(child), duration(entry))
    const siblings = this.stack.at(-1)?.children ?? this.roots
    siblings.push(entry)
  }

  reset(frameStart: number): void {
    this.stack = []
    this.roots = []
    this.frameStart = frameStart
  }
}

function duration({ startTime, endTime }: NodeProfile): number {
  return endTime - startTime
}
