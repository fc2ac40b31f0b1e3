import { createContext, use, useMemo, useState } from 'react'
import type { ImageVariant } from '../../../api/records/image-variant'
import type { HiddenSide } from '../../artwork/pane-resizer'
import { isRevisionMode } from '../../controller/selectors/activity'
import { useWorkspace } from '../../controller/use-workspace'
import type { DeliveredImage, ProjectImages } from '../../delivery/delivered-image'
import { deliveredImageFromLocal, deliveredImageFromVariant } from '../../delivery/delivered-image'
import { type ArtworkSelection, selectedArtwork } from './selected-artwork'

/** The selected image and which of the two panes are visible. */
interface ArtworkView {
  readonly images: readonly DeliveredImage[]
  /** Without a displayable image, only the conversation is shown. */
  readonly hasArtwork: boolean
  readonly selected: DeliveredImage | undefined
  readonly hiddenSide: HiddenSide | undefined
  /** One entry for each element that fails to load its image. */
  readonly unavailableUrls: readonly string[]
  hide(side: HiddenSide | undefined): void
  /** Shows the image beside the conversation, or instead of it in a narrow window. */
  selectArtwork(image: DeliveredImage): void
  /** Disables the image's preview buttons until the returned function is called. */
  markUnavailable(url: string): () => void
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
  const clockOffset = useWorkspace((state) => state.clockOffset)
  const revising = useWorkspace(isRevisionMode)
  const [selections, setSelections] = useState<Readonly<Record<string, ArtworkSelection>>>({})
  const [requestedHiddenSide, hide] = useState<HiddenSide>()
  const [unavailableUrls, setUnavailableUrls] = useState<readonly string[]>([])

  return useMemo(() => {
    const images = artworkList({ variants, localImages, clockOffset }, apiBaseUrl)
    const hasArtwork = images.some((image) => image.image_url)
    return {
      images,
      hasArtwork,
      selected: selectedArtwork(images, selections[projectId]),
      // A revision takes the whole width; the layout from before it returns when it ends.
      hiddenSide: hasArtwork && !revising ? requestedHiddenSide : 'preview',
      unavailableUrls,
      hide,
      selectArtwork(image) {
        const selection = { id: image.id, known: new Set(images.map(({ id }) => id)) }
        setSelections((others) => ({ ...others, [projectId]: selection }))
        hide(isSinglePaneLayout() ? 'chat' : undefined)
      },
      markUnavailable(url) {
        setUnavailableUrls((urls) => [...urls, url])
        return () => setUnavailableUrls((urls) => urls.toSpliced(urls.indexOf(url), 1))
      },
    }
  }, [
    projectId,
    variants,
    localImages,
    apiBaseUrl,
    clockOffset,
    revising,
    selections,
    requestedHiddenSide,
    unavailableUrls,
  ])
}

/** The tabs are visible exactly when the window is too narrow for both panes. */
function isSinglePaneLayout(): boolean {
  return document.querySelector('.desktop-agent-view-tabs')?.checkVisibility() === true
}

/** All of the project's images: server variants in their order, then local images, oldest first. */
function artworkList(project: ProjectImages, apiBaseUrl: string): DeliveredImage[] {
  return [
    ...project.variants.map((variant) => deliveredImageFromVariant(variant, apiBaseUrl)),
    ...project.localImages.map((image) => deliveredImageFromLocal(image, project)),
  ]
}
