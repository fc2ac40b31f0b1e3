export type NodeId = string

// One counter for the thread, so that nodes of different graphs don't collide.
let counter = 1

/** Also names variables, collections and modes. */
export function nextNodeId(): NodeId {
  return `0:${counter++}`
}
