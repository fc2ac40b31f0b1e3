import type { Transform2x3 } from './paint'
import type { Point } from './point'

/** Decoded values of an imported node, kept so that an export can write them back. */
export interface FigSourceData {
  rawSize: Point | null
  rawTransform: Transform2x3 | null
  rawNodeFields: Record<string, unknown>
  /** The node change's auto layout ("stack") fields, unconverted. */
  layout: Record<string, unknown> | null
  symbolOverrides: unknown[]
  componentPropAssignments: unknown[]
  derivedSymbolData: unknown[]
  derivedSymbolDataLayoutVersion: number | null
  uniformScaleFactor: number | null
}

/** Where a node came from. */
export interface NodeSource {
  /** Null for a node made in the engine. */
  format: 'fig' | null
  /** The node's id in its source file. */
  id: string | null
  /** The node's position among its siblings in its source file. */
  orderKey: string | null
  /** Fields set through `updateNode`, in order of first change. */
  editedFields: string[]
  fig: FigSourceData
}

export function createNodeSource(): NodeSource {
  return {
    format: null,
    id: null,
    orderKey: null,
    editedFields: [],
    fig: {
      rawSize: null,
      rawTransform: null,
      rawNodeFields: {},
      layout: null,
      symbolOverrides: [],
      componentPropAssignments: [],
      derivedSymbolData: [],
      derivedSymbolDataLayoutVersion: null,
      uniformScaleFactor: null,
    },
  }
}
