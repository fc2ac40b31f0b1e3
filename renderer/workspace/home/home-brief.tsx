/*
 * Collects a design brief on the home page and hands it over to the `/agent` route. Text,
 * attachments, designer, image count and image spec all live in the brief draft and change through
 * `changeBrief`, which takes a function returning just the fields to replace. The model choice
 * comes from its own hook and limits the resolution tier. Sending doesn't submit anything here: it
 * saves an agent draft and then navigates.
 */
import { type SyntheticEvent, useRef } from 'react'
import { useNavigate } from 'react-router'
import { useDesktopEnvironment } from '../../api/queries/desktop-environment'
import { useGenerationCapabilities } from '../../api/queries/generation-capabilities'
import { resolveAvatarUrl } from '../../images/image-url'
import { InlineAlert } from '../../ui/feedback/inline-alert'
import { assetThumbnailUrl } from '../composer/attachments/asset-thumbnail-url'
import { AttachmentFileInput } from '../composer/attachments/attachment-file-input'
import { AttachmentUploadDock } from '../composer/attachments/attachment-upload-dock'
import { uploadAttachment } from '../composer/attachments/upload-attachment'
import { useAttachmentUploadQueue } from '../composer/attachments/use-attachment-upload-queue'
import { DesignComposer } from '../composer/design-composer'
import { saveAgentDraft } from '../composer/drafts/agent-draft'
import { useBriefDraft } from '../composer/drafts/use-unsent-work'
import { supportedTier } from '../composer/models/model-choice'
import { useModelChoice } from '../composer/models/use-model-choice'
import { DesignerPicker } from '../composer/pickers/designer-picker'
import { ModelPicker } from '../composer/pickers/model-picker'
import { SendButton } from '../composer/send-button'
import { useTypingPlaceholder } from '../composer/use-typing-placeholder'
import './home-brief.css'
import { briefImageSpec, withTier } from '../image-spec/home-image-spec'
import { HomeImageSpecControl } from './home-image-spec-control'
import { useHomeDesigners } from './use-home-designers'

/**
 * Stands in when no designer is selected or the designer's opening message is blank.
 */
const DEFAULT_OPENING_MESSAGE = '先告诉我你的商品、风格和用途，我会帮你拆成设计方向。'

/** The home page's composer. It saves the brief as a draft, which the workspace then submits. */
export function HomeBrief() {
  const navigate = useNavigate()
  // Empty until the desktop environment has loaded, so avatar and thumbnail URLs are resolved
  // again once the real base is known.
  const apiBaseUrl = useDesktopEnvironment().data?.apiBaseUrl ?? ''
  const { brief, changeBrief } = useBriefDraft()
  const { composerText: text, composerAssets: assets, imageCount: count } = brief
  // Picking a designer writes the id into the brief, so the choice is kept with the rest of the
  // draft.
  const designers = useHomeDesigners(brief.designerId, (designerId) =>
    changeBrief(() => ({ designerId })),
  )
  const designer = designers.selected
  const model = useModelChoice()
  const capabilities = useGenerationCapabilities().data
  // The tier is adjusted on every render instead of being written back, so changing the model
  // alone leaves the tier stored in the brief as it was. The spec control receives the adjusted
  // spec, and edits made there start from it.
  const tier = supportedTier(brief.imageSpec.tier, model.choice, capabilities)
  const imageSpec = withTier(brief.imageSpec, tier)
  const fileInput = useRef<HTMLInputElement>(null)

  // The file dialog and files given to the composer both enter through this one queue, so they
  // share the same busy and error state.
  const uploads = useAttachmentUploadQueue('desktop-index', async (file) => {
    try {
      const asset = await uploadAttachment(file)
      // The asset is appended to the list passed into the updater, not to `assets` from the render
      // that started the upload. That list may be outdated after the await, and using it could
      // drop an attachment added or restore one removed in the meantime.
      changeBrief(({ composerAssets }) => ({ composerAssets: [...composerAssets, asset] }))
    } catch (error) {
      console.warn(`${file.name} could not be uploaded.`, error)
      // Rethrown so the queue learns of the failure; otherwise the file would look successfully
      // uploaded.
      throw error
    }
  })

  const openingMessage = designer?.opening_message?.trim() || DEFAULT_OPENING_MESSAGE
  // The second argument is true only while the field is completely empty; a single space already
  // makes it false.
  const placeholder = useTypingPlaceholder([openingMessage], text === '')
  // Spaces alone don't count as a brief. Running uploads block sending because their assets aren't
  // in the brief yet and would be missing from the draft.
  const ready = text.trim() !== '' && !uploads.busy && Boolean(designer?.id)

  function send(event: SyntheticEvent) {
    // Prevents the browser's own form submission, which would reload the page. It runs before the
    // `ready` check so that a rejected submit is stopped as well.
    event.preventDefault()
    // The send button is disabled by the same flag, but a submit event need not come from that
    // button.
    if (!ready) return
    // The draft takes the adjusted `imageSpec`, not the stored one, so it can't ask for a tier
    // that was ruled out for the chosen model. An empty attachment list is saved as undefined.
    saveAgentDraft({
      brief: text.trim(),
      designerId: designer?.id,
      modelChoice: model.choice,
      targetImageCount: count,
      imageSpec: briefImageSpec(imageSpec),
      assets: assets.length > 0 ? [...assets] : undefined,
    })
    // Must follow the save, since the next page relies on the draft being there.
    void navigate('/agent')
  }

  return (
    <div className="home-column">
      <div className="home-designer">
        <DesignerPicker
          {...designers}
          resolveAvatar={(url) => resolveAvatarUrl(url, { apiBaseUrl })}
        />
        <p>你的私人设计师，通过对话替你完成设计</p>
      </div>
      <h1>
        把你的想法，交给<em>设计师</em>。
      </h1>
      <p className="home-lead">
        <strong>不懂设计，也能从一句话开始。</strong>
        聊清需求，确认创意，把想法做成作品。
      </p>
      <DesignComposer
        value={text}
        onChange={(composerText) => changeBrief(() => ({ composerText }))}
        onSubmit={send}
        inputLabel="首页需求输入"
        placeholder={placeholder}
        resizable
        onFiles={uploads.enqueue}
        attachments={
          <AttachmentUploadDock
            assets={assets}
            uploading={uploads.busy}
            onUpload={() => fileInput.current?.click()}
            onRemove={(id) =>
              changeBrief(({ composerAssets }) => ({
                composerAssets: composerAssets.filter((asset) => asset.id !== id),
              }))
            }
            resolveAssetUrl={(asset) => assetThumbnailUrl(asset, apiBaseUrl)}
          />
        }
      >
        <AttachmentFileInput ref={fileInput} onFiles={uploads.enqueue} />
        <div className="composer-bar">
          <HomeImageSpecControl
            spec={imageSpec}
            onSpecChange={(spec) => changeBrief(() => ({ imageSpec: spec }))}
            count={count}
            onCountChange={(imageCount) => changeBrief(() => ({ imageCount }))}
            modelChoice={model.choice}
          />
          <div className="composer-bar-end">
            <ModelPicker value={model.choice} profiles={model.profiles} onChange={model.choose} />
            <SendButton label="发送需求" disabled={!ready} processing={uploads.busy} />
          </div>
        </div>
      </DesignComposer>
      {uploads.error && (
        <InlineAlert tone="error" plain>
          {uploads.error}
        </InlineAlert>
      )}
    </div>
  )
}
