/*
 * Builds the addresses of the app's fixed pictures once, when the module is loaded, and shares
 * them as plain strings. Each path is joined to the static base and passed through withImageStyle,
 * so users of these constants need not add a style themselves.
 */
import { STATIC_BASE_URL } from './storage-address'
import { type ImageStyle, isStaticPicture, withImageStyle } from './with-image-style'

/**
 * Has no slash at either end, because staticPicture and the templates below put one in.
 */
const PUBLIC = 'frontend/public'
/**
 * The three layer tool pictures share this folder, so changing it moves all of them together.
 */
const LAYER_TOOL_CASE_PATH = `${PUBLIC}/tools/layer-editor-case-20260905-e03ab0fd`

/**
 * The path is relative to the static base and is not encoded here, so it must already be valid in
 * an address. Leaving out the style gives static_webp.
 */
function staticPicture(path: string, style: ImageStyle = 'static_webp'): string {
  return withImageStyle(`${STATIC_BASE_URL}/${path}`, style, isStaticPicture)
}

/**
 * The logoFire entry is also the default in resolveAvatarUrl, so its style shows up on avatars of
 * people without a picture. The desktop previews form an array in the order of their numbers: 2
 * gives the path ending in "download-hero-desktop-2-20260707.png", so adding a number requires a
 * stored picture of that name.
 */
export const StaticAssets = {
  logoFire: staticPicture(`${PUBLIC}/logo_fire.png`),
  logoWhiteTransparent: staticPicture(`${PUBLIC}/logo_white_transparent_512.png`),
  logoRedTransparent: staticPicture(`${PUBLIC}/logo_red_transparent_512.png`),
  ovAvatar: staticPicture(`${PUBLIC}/ov-avatar.svg`),
  ovPortfolio: staticPicture(`${PUBLIC}/ov-portfolio.svg`),
  ovWorkbench: staticPicture(`${PUBLIC}/ov-workbench.svg`),
  authTechBackground: staticPicture(`${PUBLIC}/ov-auth-tech-background-20260621.jpg`),
  contactWeChatQrCode: staticPicture(
    `${PUBLIC}/contact/wechat-official-account-qrcode-20260717.jpg`,
  ),
  invitationPosterPreview: staticPicture(
    `${PUBLIC}/invitations/invitation-poster-preview-20260902.png`,
  ),
  invitationPosterDownload: staticPicture(
    `${PUBLIC}/invitations/invitation-poster-download-20260902.png`,
  ),
  layerEditorProjectDemo: staticPicture(
    `${PUBLIC}/workspace/layer-editor-project-demo-20260817.png`,
  ),
  layerToolOriginal: staticPicture(`${LAYER_TOOL_CASE_PATH}/source-original.jpg`),
  layerToolBackground: staticPicture(`${LAYER_TOOL_CASE_PATH}/psd-background.webp`),
  layerToolComposite: staticPicture(`${LAYER_TOOL_CASE_PATH}/psd-composite.webp`),
  heroDesignerStudio: staticPicture(`${PUBLIC}/ov-hero/designer-studio.jpg`),
  homepageWorkflowResult: staticPicture(`${PUBLIC}/marketing/mouse-office-result-20260904.png`),
  downloadLocalModelConfig: staticPicture(
    `${PUBLIC}/download-hero/download-local-model-config-20260905-5628eccf.png`,
  ),
  heroEarbudsMain: staticPicture(`${PUBLIC}/ov-hero/earbuds-main.jpg`),
  heroEarbudsTech: staticPicture(`${PUBLIC}/ov-hero/earbuds-tech.png`),
  heroNightRunner: staticPicture(`${PUBLIC}/ov-hero/night-runner.jpg`),
  heroEarbudsCandidateA: staticPicture(`${PUBLIC}/ov-hero/earbuds-candidate-a.jpg`),
  heroEarbudsCandidateB: staticPicture(`${PUBLIC}/ov-hero/earbuds-candidate-b.jpg`),
  heroEarbudsCandidateC: staticPicture(`${PUBLIC}/ov-hero/earbuds-candidate-c.jpg`),
  downloadHeroDesktopPreviews: [1, 2, 3, 4].map((n) =>
    staticPicture(`${PUBLIC}/download-hero/download-hero-desktop-${n}-20260707.png`),
  ),
}

/** The pictures that stand in for a missing avatar. */
export const avatarFallbackImages = {
  logoFire: staticPicture(`${PUBLIC}/logo_fire.png`, 'avatar_webp'),
  ovAvatar: staticPicture(`${PUBLIC}/ov-avatar.svg`, 'avatar_webp'),
}
