/*
 * Builds partial states in which an image spec goes together with the text of its size fields, and
 * an image count with the last count picked by hand.
 */
import type { ImageCount, ImageSpec } from '../../../api/records/image-spec'
import type { WorkspaceState } from './workspace-state'

type ImageSpecState = Pick<WorkspaceState, 'imageSpec' | 'widthInput' | 'heightInput'>

export function imageSpecState(spec: ImageSpec): ImageSpecState {
  return {
    imageSpec: spec,
    widthInput: String(spec.image_width ?? ''),
    heightInput: String(spec.image_height ?? ''),
  }
}

type ImageCountState = Pick<WorkspaceState, 'imageCount'> &
  Partial<Pick<WorkspaceState, 'lastManualCount'>>

export function imageCountState(count: ImageCount): ImageCountState {
  // A count of 3 sets both fields to 3; 'auto' leaves `lastManualCount` out, so merging keeps the
  // earlier number.
  return count === 'auto' ? { imageCount: count } : { imageCount: count, lastManualCount: count }
}
