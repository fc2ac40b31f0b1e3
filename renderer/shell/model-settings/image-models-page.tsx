/*
 * Shows the model list and the details of a profile. Both get the same `settings` object from one
 * `useModelSettings` call, which also supplies the toast, so they work on shared state.
 */
import { DesktopWindowFrame } from '../frame/desktop-window-frame'
import { InlineToast } from '../frame/toast'
import './image-models-page.css'
import { ModelList } from './model-list'
import { ProfileDetail } from './profile-detail'
import { useModelSettings } from './use-model-settings'

export function ImageModelsPage() {
  const settings = useModelSettings()
  return (
    <DesktopWindowFrame showMainDragRegion={false}>
      <div className="image-models">
        <ModelList settings={settings} />
        <ProfileDetail settings={settings} />
      </div>
      <InlineToast toast={settings.toast} onClose={settings.closeToast} />
    </DesktopWindowFrame>
  )
}
