/*
 * Turns the selected image and the workspace state into the props and callbacks of `AgentArtwork`,
 * or shows a placeholder while nothing is selected. The selection and the hidden pane come from
 * the artwork view's context, so this must be rendered under its provider. Downloads, revisions
 * and opening a local image's folder go through the workspace operations, while the preview and
 * the VIP offer are local state here.
 */
import { FolderOpen, Image } from 'lucide-react'
import { useState } from 'react'
import { useCurrentUser } from '../../../api/queries/current-user'
import { Icon } from '../../../ui/icon'
import { IconButton } from '../../../ui/icon-button'
import { AgentArtwork } from '../../artwork/agent-artwork'
import { isBusy, isRequestPending } from '../../controller/selectors/activity'
import { currentDesigner, isRetired } from '../../controller/selectors/project'
import { useWorkspace, useWorkspaceOperations } from '../../controller/use-workspace'
import type { DeliveredImage } from '../../delivery/delivered-image'
import { SidebarRestoreButton } from '../timeline/conversation-header'
import { useLayerEditor } from '../use-layer-editor'
import { useArtworkView } from './artwork-view'
import { ImagePreview } from './image-preview'
import { VipOffer } from './vip-offer'

export function ArtworkPane() {
  // The hooks that need an image live in `SelectedArtwork`, since hooks may not follow a
  // conditional return. Losing the selection unmounts it, which also closes an open preview or
  // offer.
  const { selected } = useArtworkView()
  if (selected) return <SelectedArtwork selected={selected} />
  return (
    <section className="agent-artwork desktop-artwork-empty" aria-label="作品预览">
      <div className="ov-crop-marks">
        <Icon of={Image} />
        <strong>作品将在这里展示</strong>
        <small>完成生成后，可查看、修改和下载图片</small>
      </div>
    </section>
  )
}

function SelectedArtwork({ selected }: { selected: DeliveredImage }) {
  const { images, hiddenSide, hide, selectArtwork, markUnavailable } = useArtworkView()
  const operations = useWorkspaceOperations()
  // The project's own tier wins; the tier in the workspace's `imageSpec` serves until there is a
  // project that has one.
  const resolutionTier = useWorkspace(
    ({ runtime, imageSpec }) =>
      runtime.project?.image_resolution_tier ?? imageSpec.image_resolution_tier,
  )
  const downloadingAll = useWorkspace((state) => isRequestPending(state, 'downloadAllArtworks'))
  // A missing project has no status and so also disables revising.
  const reviseDisabled = useWorkspace(
    (state) => isRetired(state) || state.runtime.project?.status !== 'delivered' || isBusy(state),
  )
  const beginRevision = useBeginRevision(selected)
  const openLayerEditor = useLayerEditor()
  const watermarked = useWatermarkOffer()
  // The state holds a URL, so that the preview keeps its image when another one is selected.
  const [previewUrl, setPreviewUrl] = useState<string>()
  const [isVipOfferOpen, setVipOfferOpen] = useState(false)
  // Derived from `hiddenSide` rather than stored, so that the button agrees with `selectArtwork`,
  // which also hides the conversation in a narrow window.
  const maximized = hiddenSide === 'chat'
  return (
    <>
      <AgentArtwork
        images={images}
        selected={selected}
        onSelect={selectArtwork}
        onPreview={() => setPreviewUrl(selected.image_url)}
        onDownload={() => operations.saveArtwork(selected.id)}
        onDownloadAll={operations.downloadAllArtworks}
        downloadingAll={downloadingAll}
        onRevise={beginRevision}
        reviseDisabled={reviseDisabled}
        onLayerEdit={
          openLayerEditor &&
          (() => {
            // Local images and server variants are kept in separate lists, so the editor gets the
            // kind together with the id. Without an editor, the `&&` above passes no handler at
            // all.
            const kind = selected.local ? 'local' : 'variant'
            void openLayerEditor({ kind, id: selected.id }, selected.image_url)
          })
        }
        onRemoveWatermark={watermarked && !selected.local ? () => setVipOfferOpen(true) : undefined}
        headerLeading={maximized && <SidebarRestoreButton />}
        headerAction={
          selected.local && (
            <IconButton
              icon={FolderOpen}
              label="打开目录"
              onClick={() => operations.revealLocalImage(selected.id)}
            />
          )
        }
        maximized={maximized}
        onToggleMaximize={() => hide(maximized ? undefined : 'chat')}
        resolutionTier={resolutionTier}
        onUnavailable={markUnavailable}
      />
      {previewUrl && <ImagePreview url={previewUrl} onClose={() => setPreviewUrl(undefined)} />}
      {isVipOfferOpen && <VipOffer onClose={() => setVipOfferOpen(false)} />}
    </>
  )
}

/**
 * Looks the image up again by id, because the revision operations take the original variant or
 * local image and not the `DeliveredImage` made from it. Both lookups run on each render, as hooks
 * must, and the choice waits for the click.
 */
function useBeginRevision(selected: DeliveredImage): () => void {
  const { beginVariantRevision, beginLocalRevision } = useWorkspaceOperations()
  const variant = useWorkspace(({ runtime }) =>
    runtime.project?.variants?.find(({ id }) => id === selected.id),
  )
  const localImage = useWorkspace(({ localImages }) =>
    localImages.find(({ id }) => id === selected.id),
  )
  return () => {
    // A local image takes precedence, and an id found in neither list does nothing.
    if (localImage) beginLocalRevision(localImage)
    else if (variant) beginVariantRevision(variant)
  }
}

/** Whether upgrading to VIP would remove the watermark from these images. */
function useWatermarkOffer(): boolean {
  const { data: user } = useCurrentUser()
  const vipOnly = useWorkspace((state) => currentDesigner(state)?.watermark_requires_vip === true)
  // Comparing with `false` rules out a user who is still loading or whose VIP status is unknown,
  // so the offer does not flash up early. It also ensures that `user` exists before `role` is
  // read.
  return user?.is_vip === false && user.role !== 'admin' && vipOnly
}
