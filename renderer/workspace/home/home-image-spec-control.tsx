import { useState } from 'react'
import type { ImageCount } from '../../api/records/image-spec'
import { ImageSpecControl } from '../composer/image-spec-control'
import { type ModelChoice, supports4k } from '../composer/model-choice'
import { Unsupported4kDialog } from '../composer/unsupported-4k-dialog'
import { useGenerationCapabilities } from '../composer/use-generation-capabilities'
import {
  chooseTierAndRatio,
  type HomeImageSpec,
  requestedSize,
  settleEdges,
  typeEdge,
} from './home-image-spec'

interface HomeImageSpecControlProps {
  spec: HomeImageSpec
  onSpecChange: (spec: HomeImageSpec) => void
  count: ImageCount
  onCountChange: (count: ImageCount) => void
  modelChoice: ModelChoice
}

export function HomeImageSpecControl(props: HomeImageSpecControlProps) {
  const { spec, onSpecChange, count, onCountChange, modelChoice } = props
  const capabilities = useGenerationCapabilities().data
  const [lastManual, setLastManual] = useState(1)
  const [guide4k, setGuide4k] = useState(false)
  const size = requestedSize(spec)

  function chooseCount(chosen: number) {
    setLastManual(chosen)
    onCountChange(chosen)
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
          onResolutionChange: (tier) => onSpecChange(chooseTierAndRatio(tier, spec.ratio)),
          onAspectRatioChange: (ratio) => onSpecChange(chooseTierAndRatio(spec.tier, ratio)),
          onWidthChange: (text) => onSpecChange(typeEdge(spec, 'width', text)),
          onHeightChange: (text) => onSpecChange(typeEdge(spec, 'height', text)),
          onCommit: () => onSpecChange(settleEdges(spec)),
        }}
        count={{
          value: count,
          lastManual,
          maximum: capabilities?.max_image_count ?? 1,
          onChange: chooseCount,
          onCommit: chooseCount,
          onAutoChange: (checked) => onCountChange(checked ? 'auto' : lastManual),
        }}
        onUnsupported4k={() => setGuide4k(true)}
      />
      {guide4k && <Unsupported4kDialog onClose={() => setGuide4k(false)} />}
    </>
  )
}
