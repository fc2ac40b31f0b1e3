import { useEffect, useState } from 'react'
import type { Surface } from '../../island/state'
import { backgroundFills } from '../../island/structure/view-content'
import { useIsland, useIslandValue } from '../island-context'

const ALT_TEXTS = { source: '原图', reconstructed: '重建图预览' }

/**
 * The image under a preview's layers. The browser scales it off the main thread; drawing it into
 * the tiles would block the page for about a quarter of a second per megapixel.
 */
export function PreviewBackground({ surface }: { surface: Surface }) {
  const island = useIsland()
  // Selecting the bytes instead would compare them one by one at every change of the store.
  const hash = useIslandValue(() => backgroundFills(island, surface)?.[0]?.imageHash)
  const [url, setUrl] = useState<string>()
  useEffect(() => {
    const bytes = hash && island.editor.graph.images.get(hash)
    if (!bytes) return
    const objectUrl = URL.createObjectURL(new Blob([bytes.slice()]))
    setUrl(objectUrl)
    return () => URL.revokeObjectURL(objectUrl)
  }, [island, hash])
  return url && <img src={url} alt={ALT_TEXTS[surface]} />
}
