import { valuesEqual } from '../../../engine/document/records/plain-data'
import type { SceneNode } from '../../../engine/document/records/scene-node'
import {
  type FamilyWeightInfo,
  familyWeightInfo,
  type ResolvedFace,
} from '../../fonts/family-weights'
import { shiftStyleRuns } from '../../text-style/shift-style-runs'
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
  const pending: PendingFontChoice = {
    field: choice.field,
    nodeId: node.id,
    text: node.text,
    range,
    wholeText,
    apply: () => {},
  }
  const { store, editor } = island
  const unsubscribe = editor.onEditorEvent('node:updated', (id) => {
    if (id === node.id) followText(pending, editor.graph.getNode(id)!.text)
  })
  store.setState(({ pendingFontChoices }) => ({
    pendingFontChoices: [
      ...pendingFontChoices.filter((earlier) => !supersedes(pending, earlier)),
      pending,
    ],
  }))
  try {
    await applyOnceLoaded(island, choice, pending)
  } finally {
    unsubscribe()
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
  const resolveTarget = () => {
    const target = findTarget(island, pending)
    if (!target) return null
    const { fontFamily } = target.summary
    const info = chosenInfo ?? familyWeightInfo(familyLookupList(island), fontFamily.value)
    return info && { ...target, info, face: faceFor(info, target.summary) }
  }
  pending.apply = () => {
    const target = resolveTarget()
    if (!target) return
    const { node, face, summary } = target
    styleCharacters(island, node, target, changeFor(face, summary), label)
  }

  let loadedFace: ResolvedFace | null = null
  // The text may change during each wait, and then another face may be needed.
  for (let target = resolveTarget(); target; target = resolveTarget()) {
    const { node, info, face } = target
    if (!valuesEqual(face, loadedFace)) {
      if (!(await ensureFaceLoaded(island, node, info, face, isCurrent))) return
      loadedFace = face
    } else if (canApplyNow(island, pending)) {
      return pending.apply()
    } else {
      await nextStateChange(island)
    }
  }
}

function canApplyNow(island: Island, pending: PendingFontChoice): boolean {
  // During a drag, the undo entry would record the previewed position.
  const { isDragging } = island.store.getState()
  return canEditNode(island, pending.nodeId) && !isDragging && !mustWaitForEarlier(island, pending)
}

/** Ends the wait for fonts, so that a file or the last save has what the user chose. */
export function applyPendingFontChoices({ store }: Island): void {
  const { pendingFontChoices } = store.getState()
  for (const choice of pendingFontChoices) choice.apply()
  if (pendingFontChoices.length > 0) store.setState({ pendingFontChoices: [] })
}

/** The characters that the choice is for. Null once they are gone or the choice is superseded. */
function findTarget(
  island: Island,
  pending: PendingFontChoice,
): (TextSelectionInfo & { node: SceneNode }) | null {
  const node = island.editor.graph.getNode(pending.nodeId)
  const isPending = island.store.getState().pendingFontChoices.includes(pending)
  if (island.disposed || !isPending || !node || !followText(pending, node.text)) return null
  return { node, ...textRangeInfo(node, pending.wholeText ? null : pending.range) }
}

/** Moves the range to where its characters are in the edited text. False if they were deleted. */
function followText(choice: PendingFontChoice, text: string): boolean {
  const [start, end] = choice.range
  const [run] = choice.wholeText
    ? [{ start: 0, length: text.length }]
    : shiftStyleRuns([{ start, length: end - start, style: {} }], choice.text, text)
  // An undo may bring deleted characters back.
  if (!run) return false
  choice.range = [run.start, run.start + run.length]
  choice.text = text
  return true
}

function supersedes(later: PendingFontChoice, earlier: PendingFontChoice): boolean {
  return (
    later.field === earlier.field &&
    later.nodeId === earlier.nodeId &&
    later.range[0] <= earlier.range[0] &&
    earlier.range[1] <= later.range[1]
  )
}

/** Whether an earlier choice for some of these characters is pending, which would undo this one. */
function mustWaitForEarlier({ store }: Island, choice: PendingFontChoice): boolean {
  const { pendingFontChoices } = store.getState()
  const [start, end] = choice.range
  return pendingFontChoices
    .slice(0, pendingFontChoices.indexOf(choice))
    .some(({ nodeId, range: [earlierStart, earlierEnd] }) => {
      const isSame = earlierStart === start && earlierEnd === end
      return nodeId === choice.nodeId && !isSame && earlierStart < end && start < earlierEnd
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
