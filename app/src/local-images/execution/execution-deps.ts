/*
 * Narrows the host services to the few members that making images needs.
 */
import type { ImageModels, RemoteService } from '../../host-services'
import type { SavedImageStore } from './saved-images'

export interface ExecutionDeps {
  models: Pick<ImageModels, 'readApiKey'>
  service: Pick<RemoteService, 'imageToDataUrl'>
  savedImages: SavedImageStore
}
