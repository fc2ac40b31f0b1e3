export type NodeId = string

// One counter for the thread, so that nodes of different graphs don't collide.
let counter = 1

/** Returns a new id for a node, variable, collection or mode. */
export function nextNodeId(): NodeId {
  return `0:${counter++}`
}

/** Keeps `nextNodeId` from returning ids that a stored document got in an earlier session. */
export function reserveNodeIds(ids: Iterable<NodeId>): void {
  for (const id of ids) {
    // Longer numbers are out of the counter's reach, and could not be incremented exactly.
    const digits = /^0:(\d{1,15})$/.exec(id)?.[1]
    if (digits) counter = Math.max(counter, Number(digits) + 1)
  }
}
