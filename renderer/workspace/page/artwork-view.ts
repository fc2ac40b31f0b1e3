import { createContext, use, useMemo, useState } from 'react'
import type { ImageVariant } from '../../api/records/image-variant'
import type { HiddenSide } from '../artwork/pane-resizer'
import { useWorkspace } from '../controller/use-workspace'
import { artworkList } from '../delivery/artwork-list'
import type { DeliveredImage } from '../delivery/delivered-image'

/** Which image the page shows large, and which of its two sides are there. */
interface ArtworkView {
  readonly images: readonly DeliveredImage[]
  /** Some image can be shown; without one there is only the conversation. */
  readonly showable: boolean
  readonly selected: DeliveredImage | undefined
  readonly hiddenSide: HiddenSide | undefined
  readonly unavailableUrls: ReadonlySet<string>
  hide(side: HiddenSide | undefined): void
  /** Shows the image beside the conversation, or in its place. */
  select(image: DeliveredImage): void
  markUnavailable(url: string): void
}

export const ArtworkViewContext = createContext<ArtworkView | null>(null)

export function useArtworkView(): ArtworkView {
  const view = use(ArtworkViewContext)
  if (!view) throw new Error('useArtworkView must be used inside the workspace page')
  return view
}

const NO_VARIANTS: readonly ImageVariant[] = []

export function useArtworkViewState(): ArtworkView {
  const projectId = useWorkspace((state) => state.projectId)
  const variants = useWorkspace((state) => state.runtime.project?.variants ?? NO_VARIANTS)
  const localImages = useWorkspace((state) => state.localImages)
  const apiBaseUrl = useWorkspace((state) => state.apiBaseUrl)
  const [selection, setSelection] = useState<{ projectId: string; id: string }>()
  const [chosenSide, hide] = useState<HiddenSide>()
  const [unavailableUrls, setUnavailableUrls] = useState<ReadonlySet<string>>(new Set())

  return useMemo(() => {
    const images = artworkList(variants, localImages, apiBaseUrl)
    const chosenId = selection?.projectId === projectId ? selection.id : undefined
    const showable = images.some((image) => image.image_url)
    return {
      images,
      showable,
      selected: images.find((image) => image.id === chosenId) ?? images.at(-1),
      hiddenSide: showable ? chosenSide : 'preview',
      unavailableUrls,
      hide,
      select(image) {
        setSelection({ projectId, id: image.id })
        hide(isOneSideShown() ? 'chat' : undefined)
      },
      markUnavailable: (url) => setUnavailableUrls((urls) => new Set(urls).add(url)),
    }
  }, [projectId, variants, localImages, apiBaseUrl, selection, chosenSide, unavailableUrls])
}

/** Where the window is too narrow for both sides, and only there, tabs lead from one to the other. */
function isOneSideShown(): boolean {
  return document.querySelector('.desktop-agent-view-tabs')?.checkVisibility() === true
}
