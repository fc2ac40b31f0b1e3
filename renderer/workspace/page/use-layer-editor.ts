import { useQueryClient } from '@tanstack/react-query'
import { useNavigate } from 'react-router'
import { type LayerSource, layerEditorOpenUrl } from '../../api/layer-editor-open-url'
import { useWorkspace } from '../controller/use-workspace'

type OpenLayerEditor = (
  source: Pick<LayerSource, 'kind' | 'id'>,
  /** The image to show while the editor loads. */
  layerPreview: string | undefined,
) => Promise<void>

/** Returns `undefined` if the service has the layer editor disabled. */
export function useLayerEditor(): OpenLayerEditor | undefined {
  const enabled = useWorkspace((state) => state.capabilities?.layer_editor_enabled === true)
  const projectId = useWorkspace((state) => state.projectId)
  const queryClient = useQueryClient()
  const navigate = useNavigate()
  if (!enabled) return undefined
  return async (source, layerPreview) => {
    const url = await layerEditorOpenUrl(queryClient, { ...source, projectId })
    // This page stays mounted while the editor's route loads, so a double click would navigate
    // twice.
    if (!window.location.href.endsWith(url)) void navigate(url, { state: { layerPreview } })
  }
}
