/*
 * Connects the generic image spec control to the home page's spec and count. The parent owns both
 * values: every change computes a new spec with a helper and passes it up, and the result returns
 * through props. Only the last manual count and the visibility of the 4K notice are kept locally.
 */
import { useState } from 'react'
import { useGenerationCapabilities } from '../../api/queries/generation-capabilities'
import type { ImageCount } from '../../api/records/image-spec'
import { type ModelChoice, supports4k } from '../composer/models/model-choice'
import { ImageSpecControl } from '../composer/pickers/image-spec-control'
import { Unsupported4kDialog } from '../composer/pickers/unsupported-4k-dialog'
import {
  chooseTierAndRatio,
  editEdge,
  type HomeImageSpec,
  normalizeEdges,
  requestedSize,
} from '../image-spec/home-image-spec'

interface HomeImageSpecControlProps {
  spec: HomeImageSpec
  onSpecChange: (spec: HomeImageSpec) => void
  count: ImageCount
  onCountChange: (count: ImageCount) => void
  modelChoice: ModelChoice
}

export function HomeImageSpecControl(props: HomeImageSpecControlProps) {
  const { spec, onSpecChange, count, onCountChange, modelChoice } = props
  // Until the capabilities have loaded, the maximum count is 1.
  const capabilities = useGenerationCapabilities().data
  // Remembers the number that `auto` replaces: after choosing 4 and turning auto on, turning it
  // off again gives 4.
  const [lastManual, setLastManual] = useState(1)
  const [is4kDialogOpen, set4kDialogOpen] = useState(false)
  // May be absent, in which case width and height are passed as null. The typed edge texts are
  // passed separately, so the inputs still show them.
  const size = requestedSize(spec)

  // Records the number before reporting it. Both typing and committing a count come through here,
  // so the remembered value matches the last one reported.
  function chooseCount(manualCount: number) {
    setLastManual(manualCount)
    onCountChange(manualCount)
  }

  return (
    <>
      <ImageSpecControl
        image={{
          spec: {
            imageResolutionTier: spec.tier,
            imageAspectRatio: spec.ratio,
            imageWidth: size?.width ?? null,
            imageHeight: size?.height ?? null,
          },
          widthInput: spec.width,
          heightInput: spec.height,
          supports4k: supports4k(modelChoice, capabilities),
          // Tier and ratio are always chosen as a pair: changing one passes the current value of
          // the other.
          onResolutionChange: (tier) => onSpecChange(chooseTierAndRatio(tier, spec.ratio)),
          onAspectRatioChange: (ratio) => onSpecChange(chooseTierAndRatio(spec.tier, ratio)),
          onWidthChange: (text) => onSpecChange(editEdge(spec, 'width', text)),
          onHeightChange: (text) => onSpecChange(editEdge(spec, 'height', text)),
          // Edge texts are stored as typed and normalized only on commit, so a half-typed number
          // isn't rewritten under the user's cursor.
          onCommit: () => onSpecChange(normalizeEdges(spec)),
        }}
        count={{
          value: count,
          lastManual,
          maximum: capabilities?.max_image_count ?? 1,
          onChange: chooseCount,
          onCommit: chooseCount,
          onAutoChange: (checked) => onCountChange(checked ? 'auto' : lastManual),
        }}
        onUnsupported4k={() => set4kDialogOpen(true)}
      />
      {is4kDialogOpen && <Unsupported4kDialog onClose={() => set4kDialogOpen(false)} />}
    </>
  )
}
