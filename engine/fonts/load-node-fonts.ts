import type { NodeLookup, SceneNode } from '../document/records/scene-node'
import type { FaceData, FontKey } from './face'
import { collectFallbackScripts } from './fallback/fallback-scripts'
import { fontManager } from './font-manager'
import { collectFontKeys, collectTextCoverage } from './node-fonts'

export type FontLoader = (
  family: string,
  style: string,
  characters: string,
) => Promise<FaceData | null>

interface NodeFontsResult {
  /** The faces that no source had. */
  failedKeys: FontKey[]
  /** Whether every face was found, and a fallback font for every script that needs one. */
  isComplete: boolean
  /** All nodes of the subtrees. */
  nodes: SceneNode[]
}

/** Loads the faces and fallback fonts of all text in the subtrees. */
export async function loadNodeFonts(
  graph: NodeLookup,
  nodeIds: readonly string[],
  loadFont: FontLoader = (...request) => fontManager.loadFont(...request),
): Promise<NodeFontsResult> {
  const keys = collectFontKeys(graph, nodeIds)
  const coverage = collectTextCoverage(graph, nodeIds)
  const faces = await Promise.all(keys.map((key) => loadFont(...key, coverage.characters)))
  // Only a loaded face can tell which characters it lacks.
  const scripts = collectFallbackScripts(coverage)
  const fallbacks = await fontManager.ensureFallbackPack(scripts, coverage.characters)
  const failedKeys = keys.filter((_, index) => !faces[index])
  const isComplete =
    failedKeys.length === 0 && scripts.every((script) => fallbacks.get(script)?.length)
  return { failedKeys, isComplete, nodes: coverage.nodes }
}
