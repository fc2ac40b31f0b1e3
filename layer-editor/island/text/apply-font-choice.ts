import { valuesEqual } from '../../../engine/document/records/plain-data'
import type { SceneNode } from '../../../engine/document/records/scene-node'
import {
  type FamilyWeightInfo,
  familyWeightInfo,
  type ResolvedFace,
} from '../../fonts/family-weights'
import { shiftStyleRuns } from '../../text-style/shift-style-runs'
import type { TextRange } from '../../text-style/text-range'
import type { TextStyle, TextStyleSummary } from '../../text-style/text-style-summary'
import { canEditNode, canEditSelection } from '../gates'
import type { Island } from '../island'
import { selectedNode } from '../selection'
import type { PendingFontChoice } from '../state'
import { styleCharacters } from './apply-text-style'
import { familyLookupList } from './font-lists'
import { ensureFaceLoaded, resolveFamilyInfo } from './load-face'
import { type TextSelectionInfo, textRangeInfo, textSelectionInfo } from './text-selection-info'

interface FontChoice {
  field: PendingFontChoice['field']
  label: string
  /** The family that was chosen; the text's own if absent. */
  family?: string
  faceFor(info: FamilyWeightInfo, summary: TextStyleSummary): ResolvedFace
  changeFor(face: ResolvedFace, summary: TextStyleSummary): Partial<TextStyle>
}

/**
 * Applies a choice to the selected characters as soon as its face has loaded, even if something
 * else is selected by then. Only a later choice of the same field for them supersedes it.
 */
export async function applyFontChoice(island: Island, choice: FontChoice): Promise<void> {
  const node = selectedNode(island)
  const info = textSelectionInfo(island, node)
  if (!node || !info || !canEditSelection(island)) return
  const { range, wholeText } = info
  const pending = { field: choice.field, nodeId: node.id, text: node.text, range, wholeText }
  const { store } = island
  store.setState(({ pendingFontChoices }) => ({
    pendingFontChoices: [
      ...pendingFontChoices.filter((earlier) => !supersedes(pending, earlier)),
      pending,
    ],
  }))
  try {
    await applyOnceLoaded(island, choice, pending)
  } finally {
    store.setState(({ pendingFontChoices }) => ({
      pendingFontChoices: pendingFontChoices.filter((other) => other !== pending),
    }))
  }
}

async function applyOnceLoaded(
  island: Island,
  { label, family, faceFor, changeFor }: FontChoice,
  pending: PendingFontChoice,
): Promise<void> {
  const isCurrent = () => findTarget(island, pending) !== null
  const chosenInfo =
    family === undefined ? null : await resolveFamilyInfo(island, family, isCurrent)
  if (family !== undefined && !chosenInfo) return
  let loadedFace: ResolvedFace | null = null
  // The text may change during each wait, and then another face may be needed.
  for (;;) {
    const target = findTarget(island, pending)
    if (!target) return
    const { node, summary } = target
    const info = chosenInfo ?? familyWeightInfo(familyLookupList(island), summary.fontFamily.value)
    if (!info) return
    const face = faceFor(info, summary)
    if (!valuesEqual(face, loadedFace)) {
      if (!(await ensureFaceLoaded(island, node, info, face, isCurrent))) return
      loadedFace = face
    } else if (canEditNode(island, node.id) && !isBehindEarlier(island, pending)) {
      return styleCharacters(island, node, target, changeFor(face, summary), label)
    } else {
      await nextStateChange(island)
    }
  }
}

/** The characters that the choice is for. Null once they are gone or the choice is superseded. */
function findTarget(
  island: Island,
  pending: PendingFontChoice,
): (TextSelectionInfo & { node: SceneNode }) | null {
  const node = island.editor.graph.getNode(pending.nodeId)
  if (island.disposed || !node || !isPending(island, pending)) return null
  const range = currentRange(pending, node.text)
  return range && { node, ...textRangeInfo(node, pending.wholeText ? null : range) }
}

function isPending({ store }: Island, choice: PendingFontChoice): boolean {
  return store.getState().pendingFontChoices.includes(choice)
}

/** Where the characters are after the text was edited. Null if they were deleted. */
function currentRange(choice: PendingFontChoice, text: string): TextRange | null {
  if (choice.wholeText) return [0, text.length]
  const [start, end] = choice.range
  const [run] = shiftStyleRuns([{ start, length: end - start, style: {} }], choice.text, text)
  return run ? [run.start, run.start + run.length] : null
}

function supersedes(later: PendingFontChoice, earlier: PendingFontChoice): boolean {
  if (later.field !== earlier.field || later.nodeId !== earlier.nodeId) return false
  const range = currentRange(earlier, later.text)
  return !range || (later.range[0] <= range[0] && range[1] <= later.range[1])
}

/** Whether a choice for more or fewer of these characters was made before and would undo this one. */
function isBehindEarlier({ store }: Island, choice: PendingFontChoice): boolean {
  const { pendingFontChoices } = store.getState()
  const [start, end] = choice.range
  return pendingFontChoices.slice(0, pendingFontChoices.indexOf(choice)).some((earlier) => {
    const range = earlier.nodeId === choice.nodeId && currentRange(earlier, choice.text)
    if (!range || (range[0] === start && range[1] === end)) return false
    return range[0] < end && start < range[1]
  })
}

function nextStateChange({ store }: Island): Promise<void> {
  return new Promise((resolve) => {
    const unsubscribe = store.subscribe(() => {
      unsubscribe()
      resolve()
    })
  })
}
