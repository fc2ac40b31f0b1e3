import type { InstanceResolutionContext } from './context'

// Few nodes can still take hours: each override may search or refill the same large instance.
// Work is counted, not timed, so that a file is accepted on every machine or on none.

/** Rough costs for one node. A visit compares ids; a search also looks up the node's sources. */
const STEPS = { visit: 0.2, search: 3, copy: 10, create: 100 }
const BASE_STEPS = 2_000_000
/** A design creates each node about once for each level of instances with overrides. */
const STEPS_PER_NODE = 20 * STEPS.create

/** Adds to the run's work count. Throws when it far exceeds what a design of this size needs. */
export function countWork(
  context: InstanceResolutionContext,
  kind: keyof typeof STEPS,
  nodeCount = 1,
): void {
  context.workSteps += STEPS[kind] * nodeCount
  if (context.workSteps > BASE_STEPS + STEPS_PER_NODE * context.graph.nodes.size) {
    throw new Error('The instances are too complex to resolve')
  }
}
