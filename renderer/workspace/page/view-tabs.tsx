import { Segments } from '../../ui/choices'
import { useArtworkView } from './artwork-view'

/** Chooses one side where the window is too narrow for both. */
export function ViewTabs() {
  const { images, hiddenSide, hide } = useArtworkView()
  const options = [{ value: 'preview', label: '对话' }] as {
    value: 'preview' | 'chat'
    label: string
  }[]
  if (images.some((image) => image.image_url)) {
    options.push({ value: 'chat', label: `作品 ${images.length}` })
  }
  return (
    <div className="desktop-agent-view-tabs">
      <Segments
        label="显示"
        options={options}
        value={hiddenSide === 'chat' ? 'chat' : 'preview'}
        onChange={hide}
      />
    </div>
  )
}
