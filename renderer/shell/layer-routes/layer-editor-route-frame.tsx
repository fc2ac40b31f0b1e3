/*
 * Puts the layer editor routes in the desktop window frame, without its main drag region, and
 * shows the blank-project page or, by default, the editor page.
 */
import { DesktopWindowFrame } from '../frame/desktop-window-frame'
import { DesktopLayerBlankProject } from './desktop-layer-blank-project'
import { DesktopLayerEditorPage } from './desktop-layer-editor-page'

export function LayerEditorRouteFrame({ blankProject = false }: { blankProject?: boolean }) {
  return (
    <DesktopWindowFrame mainClassName="desktop-layer-editor-main" showMainDragRegion={false}>
      {blankProject ? <DesktopLayerBlankProject /> : <DesktopLayerEditorPage />}
    </DesktopWindowFrame>
  )
}
