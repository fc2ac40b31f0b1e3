import { useEffect, useState } from 'react'
import type { Island } from '../../island/island'
import type { Surface } from '../../island/state'
import { backgroundFills } from '../../island/structure/view-content'
import { useIslandValue } from '../island-context'

const ALT_TEXTS = { source: '原图', reconstructed: '重建图预览' }

/**
 * The image under a preview's layers. The browser scales it off the main thread; drawing it into
 * the tiles would block the page for about a quarter of a second per megapixel.
 */
export function PreviewBackground({ surface }: { surface: Surface }) {
  const bytes = useIslandValue((island) => backgroundBytes(island, surface))
  const [url, setUrl] = useState<string>()
  useEffect(() => {
    if (!bytes) return
    const objectUrl = URL.createObjectURL(new Blob([bytes.slice()]))
    setUrl(objectUrl)
    return () => URL.revokeObjectURL(objectUrl)
  }, [bytes])
  return url && <img src={url} alt={ALT_TEXTS[surface]} />
}

function backgroundBytes(island: Island, surface: Surface): Uint8Array | undefined {
  const hash = backgroundFills(island, surface)?.[0]?.imageHash
  return hash ? island.editor.graph.images.get(hash) : undefined
}
