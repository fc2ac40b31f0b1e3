import {
  getHandle,
  handlesAt,
  type VectorHandle,
} from '../../../../document/geometry/vector-handles'
import type { VectorNetwork } from '../../../../document/records/vector-network'
import { removeUnusedVertex } from './remove-vertex'
import { followChain, reverseSegment } from './walk'

function endpointHandle(network: VectorNetwork, vertexIndex: number): VectorHandle | undefined {
  const handles = handlesAt(network, vertexIndex)
  return handles.length === 1 ? handles[0] : undefined
}

/**
 * Merges endpoint `a` into endpoint `b`, and fills the chain if that closes it. Returns false when
 * they can't be merged.
 */
export function connectEndpoints(network: VectorNetwork, a: number, b: number): boolean {
  const merged = endpointHandle(network, a)
  const target = endpointHandle(network, b)
  if (!merged || !target || merged.segmentIndex === target.segmentIndex) return false
  network.segments[merged.segmentIndex]![merged.tangentField === 'tangentStart' ? 'start' : 'end'] =
    b
  const chain = followChain(network, getHandle(network, target)!)
  const isInLoop = joinLoops(network, merged.segmentIndex, target.segmentIndex)
  if (!isInLoop && chain.at(-1)?.farVertexIndex === b)
    network.regions.push({ windingRule: 'NONZERO', loops: [chain.map((it) => it.segmentIndex)] })
  removeUnusedVertex(network, a)
  return true
}

/**
 * An imported open subpath is a loop with a gap. When both segments lie in such loops, makes them
 * one loop and returns true.
 */
function joinLoops(network: VectorNetwork, from: number, to: number): boolean {
  const loops = network.regions.flatMap((region) => region.loops)
  const [head, tail] = [from, to].map((index) => loops.find((loop) => loop.includes(index)))
  if (!head || !tail) return false
  if (head === tail) return true
  const joined = [
    ...(head.at(-1) === from ? head : head.toReversed()),
    ...(tail[0] === to ? tail : tail.toReversed()),
  ]
  for (const region of network.regions)
    region.loops = region.loops.flatMap((it) => (it === tail ? [] : [it === head ? joined : it]))
  network.regions = network.regions.filter((region) => region.loops.length > 0)
  return true
}

/** The network renumbered to run toward the endpoint, or null unless it is one open chain. */
export function openChainEndingAt(network: VectorNetwork, endpoint: number): VectorNetwork | null {
  const first = endpointHandle(network, endpoint)
  const backward = first ? followChain(network, first) : []
  if (!first || backward.length !== network.segments.length) return null
  const chain = backward.toReversed()
  const vertexIndices = [...chain.map((handle) => handle.farVertexIndex), endpoint]
  return {
    vertices: vertexIndices.map((index) => network.vertices[index]!),
    segments: chain.map(({ segmentIndex, tangentField }, step) => {
      const segment = network.segments[segmentIndex]!
      const forward = tangentField === 'tangentEnd' ? segment : reverseSegment(segment)
      return { ...forward, start: step, end: step + 1 }
    }),
    regions: [],
  }
}
