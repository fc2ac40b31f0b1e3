import { useQueryClient } from '@tanstack/react-query'
import { useNavigate } from 'react-router'
import { type LayerSource, layerEditorOpenUrl } from '../../api/layer-editor-open-url'
import { useWorkspace } from '../controller/use-workspace'

type OpenLayerEditor = (
  source: Pick<LayerSource, 'kind' | 'id'>,
  /** The picture to show while the editor loads. */
  layerPreview: string | undefined,
) => Promise<void>

/** Undefined where the service has no layer editor. */
export function useLayerEditor(): OpenLayerEditor | undefined {
  const enabled = useWorkspace((state) => state.capabilities.layer_editor_enabled === true)
  const projectId = useWorkspace((state) => state.projectId)
  const queryClient = useQueryClient()
  const navigate = useNavigate()
  if (!enabled) return undefined
  return async (source, layerPreview) => {
    const url = await layerEditorOpenUrl(queryClient, { ...source, projectId })
    // This page and its button stay until the editor's has loaded; a double click opens it once.
    if (!window.location.href.endsWith(url)) navigate(url, { state: { layerPreview } })
  }
}
