import { createRoot } from 'react-dom/client'
import type { LayerEditorDisposer, LayerEditorMountOptions } from '../contract/layer-editor'
import { readLayerAsset } from '../renderer/layer-host/layer-assets'
import { LayerEditor } from './layer-editor'
import { openLayers } from './open-layers'

/** Shows the document's picture with its layers, which can be hidden and shown. */
export async function mountLayerEditor(
  hostElement: HTMLElement,
  options: LayerEditorMountOptions,
): Promise<LayerEditorDisposer> {
  const { document, signal, onStage, onReady, onNotify } = options
  onStage('正在加载图片与字体目录…')
  const picture = await readLayerAsset(document.source_url)
  if (signal.aborted) return () => undefined

  const pictureUrl = URL.createObjectURL(new Blob([picture]))
  const root = createRoot(hostElement)
  const layers = openLayers(document, { onChange: draw, onNotify })
  draw()
  onReady()

  function draw() {
    root.render(
      <LayerEditor
        {...options}
        pictureUrl={pictureUrl}
        nodes={layers.nodes()}
        onToggle={layers.toggle}
      />,
    )
  }

  return () => {
    URL.revokeObjectURL(pictureUrl)
    // The page around this one may be drawing right now.
    setTimeout(() => root.unmount())
    return layers.saving()
  }
}
