/*
 * Turns the store's image settings into the two groups of props that the size and count controls
 * take. Values come from selectors and the handlers are store operations, so the hook holds no
 * state of its own. A change goes through an operation into the store and comes back as new props.
 */
import { supports4k } from '../../composer/models/model-choice'
import type {
  ImageSpecControlCount,
  ImageSpecControlImage,
} from '../../composer/pickers/image-spec-control-props'
import {
  isImageCountEditable,
  isImageCountLocked,
  isImageSpecEditable,
  maximumImageCount,
} from '../../controller/selectors/image-spec'
import { useWorkspace, useWorkspaceOperations } from '../../controller/use-workspace'

/** The props of `ImageSpecControl`. */
export function useImageControls(): {
  image: ImageSpecControlImage
  count: ImageSpecControlCount
  onUnsupported4k: () => void
} {
  const operations = useWorkspaceOperations()
  const spec = useWorkspace((state) => state.imageSpec)
  // The text of the width and height fields is kept apart from the sizes in `spec`, so a
  // half-typed number need not be a valid size. `onCommit` is the separate step for both fields.
  const image = useWorkspace((state) => ({
    widthInput: state.widthInput,
    heightInput: state.heightInput,
    disabled: !isImageSpecEditable(state),
    supports4k: supports4k(state.modelChoice, state.capabilities),
  }))
  // `disabled` and `locked` come from different selectors and are passed on separately; neither is
  // derived from the other here.
  const count = useWorkspace((state) => ({
    value: state.imageCount,
    lastManual: state.lastManualCount,
    maximum: maximumImageCount(state),
    disabled: !isImageCountEditable(state),
    locked: isImageCountLocked(state),
  }))
  return {
    image: {
      ...image,
      spec: {
        imageResolutionTier: spec.image_resolution_tier,
        imageAspectRatio: spec.image_aspect_ratio,
        imageWidth: spec.image_width,
        imageHeight: spec.image_height,
      },
      onResolutionChange: operations.changeResolutionTier,
      onAspectRatioChange: operations.changeAspectRatio,
      onWidthChange: operations.editImageWidth,
      onHeightChange: operations.editImageHeight,
      onCommit: operations.commitImageSize,
    },
    count: {
      ...count,
      onChange: operations.changeImageCount,
      onCommit: operations.commitImageCount,
      onAutoChange: operations.toggleAutoImageCount,
    },
    // The tier is requested through the same operation as a supported one, so what happens to an
    // unsupported 4K choice is decided there and not in the control.
    onUnsupported4k: () => operations.changeResolutionTier('4K'),
  }
}
