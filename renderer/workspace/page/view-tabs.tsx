import { SegmentedControl } from '../../ui/segmented-control'
import { useArtworkView } from './artwork-view'

/** Chooses one side where the window is too narrow for both. */
export function ViewTabs() {
  const { images, showable, hiddenSide, hide } = useArtworkView()
  // Each choice goes by the side that it hides.
  const conversation = { value: 'preview', label: '对话' } as const
  const artwork = { value: 'chat', label: `作品 ${images.length}` } as const
  return (
    <div className="desktop-agent-view-tabs">
      <SegmentedControl
        label="显示"
        options={showable ? [conversation, artwork] : [conversation]}
        value={hiddenSide === 'chat' ? 'chat' : 'preview'}
        onChange={hide}
      />
    </div>
  )
}
