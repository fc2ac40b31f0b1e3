import { createContext, use, useRef } from 'react'
import { useStore } from 'zustand'
import type { NodeId } from '../../engine/document/records/node-id'
import { valuesEqual } from '../../engine/document/records/plain-data'
import type { SceneNode } from '../../engine/document/records/scene-node'
import type { Island } from '../island/island'
import type { IslandState } from '../island/state'

export const IslandContext = createContext<Island | null>(null)

export function useIsland(): Island {
  const island = use(IslandContext)
  if (!island) throw new Error('useIsland must be used inside LayerEditorIsland')
  return island
}

/** A field of the store, compared by identity. */
export function useIslandState<Value>(select: (state: IslandState) => Value): Value {
  return useStore(useIsland().screenStore, select)
}

/**
 * Runs a selector on every change of the store and renders again when its result differs in
 * content. Return plain data, never a scene node: the graph changes those in place.
 */
export function useIslandValue<Value>(select: (island: Island) => Value): Value {
  const island = useIsland()
  const last = useRef<{ value: Value }>(null)
  return useStore(island.screenStore, () => {
    const value = select(island)
    if (!last.current || !valuesEqual(last.current.value, value)) last.current = { value }
    return last.current.value
  })
}

/** `useIslandValue` for one node; undefined once that is gone. */
export function useNodeValue<Value>(
  id: NodeId,
  select: (node: SceneNode) => Value,
): Value | undefined {
  return useIslandValue(({ editor }) => {
    const node = editor.graph.getNode(id)
    return node && select(node)
  })
}
