import type { ImageModels, RemoteService } from '../host-services'
import type { SavedImages } from './saved-images'

/** What the making of images needs of the rest of the host. */
export interface ExecutionDeps {
  models: Pick<ImageModels, 'readApiKey'>
  service: Pick<RemoteService, 'imageToDataUrl'>
  savedImages: SavedImages
}
