/*
 * Builds the Tailwind class list of a node. Most classes come from converting the CSS of
 * nodeStyleObject, but grid tracks, grid placement and right-to-left direction are not in that CSS
 * and are written here by hand. The handwritten classes come first, followed by the converted
 * ones.
 */
import type { GridTrack } from '../../document/records/layout-fields'
import type { NodeLookup, SceneNode } from '../../document/records/scene-node'
import { resolveTextDirection } from '../../document/text/text-direction'
import { toTailwindClassName } from '../tailwind/convert'
import { nodeStyleObject } from './node-style'
import { gridTrackListText, layoutFlags } from './node-values'
import { ifAbove, presentEntries } from './omit-defaults'

const RTL_CLASS = '[direction:rtl]'

export function tailwindClassesForNode(node: SceneNode, graph: NodeLookup): string[] {
  const { isGrid, parentIsGrid } = layoutFlags(node, graph)
  // Splitting an empty string yields one empty item, so the filter below also tests that a class
  // name is not empty.
  const converted = toTailwindClassName(nodeStyleObject(node, graph)).split(' ')
  return [
    ...(isGrid ? gridContainerClasses(node) : []),
    ...(parentIsGrid ? gridChildClasses(node) : []),
    ...(node.layoutDirection === 'RTL' ? [RTL_CLASS] : []),
    ...(node.type === 'TEXT' && resolveTextDirection(node) === 'RTL' ? [RTL_CLASS] : []),
    // The container classes already begin with "grid".
    ...converted.filter((className) => className && className !== 'grid'),
  ]
}

function gridContainerClasses(node: SceneNode): string[] {
  const tracks = {
    'grid-cols': gridTrackClassValue(node.gridTemplateColumns),
    'grid-rows': gridTrackClassValue(node.gridTemplateRows),
  }
  return ['grid', ...prefixedClasses(tracks)]
}

/**
 * Three equal 1fr tracks shorten to "3", as in grid-cols-3. Others become an arbitrary value such
 * as [100px_1fr_auto], with underscores because a space would end the class name. No tracks means
 * no class.
 */
function gridTrackClassValue(tracks: readonly GridTrack[]): string | undefined {
  if (tracks.length === 0) return undefined
  const areEqual = tracks.every(({ sizing, value }) => sizing === 'FR' && value === 1)
  return areEqual ? String(tracks.length) : `[${gridTrackListText(tracks).replaceAll(' ', '_')}]`
}

/**
 * Column 2 spanning 2 gives col-start-2 and col-span-2; a start of 0 and a span of 1 are left out.
 */
function gridChildClasses({ gridPosition }: SceneNode): string[] {
  return prefixedClasses({
    'col-start': ifAbove(0, gridPosition?.column),
    'row-start': ifAbove(0, gridPosition?.row),
    'col-span': ifAbove(1, gridPosition?.columnSpan),
    'row-span': ifAbove(1, gridPosition?.rowSpan),
  })
}

function prefixedClasses(valuesByPrefix: Record<string, string | number | undefined>): string[] {
  return presentEntries(valuesByPrefix).map(([prefix, value]) => `${prefix}-${value}`)
}
