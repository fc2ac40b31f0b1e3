/*
 * Builds the URLs of the fixed images that the interface uses, each with its style parameter where
 * one applies. The URLs are plain strings computed once when the module loads, so using an entry
 * costs nothing and makes no request. Image-url takes its default logo from here, so importing
 * that module back would create a cycle.
 */
import { STATIC_BASE_URL } from './storage-url'
import { type ImageStyle, isStaticImage, withImageStyle } from './with-image-style'

const PUBLIC = 'frontend/public'
/**
 * Shared by the layer tool images, so that the original, background and composite move to a new
 * folder together.
 */
const LAYER_TOOL_CASE_PATH = `${PUBLIC}/tools/layer-editor-case-20260905-e03ab0fd`

/**
 * The path must have no leading slash, because one is added here. With this predicate an SVG keeps
 * its plain URL, while the PNG logo gets "?x-oss-process=style/static_webp". The default style
 * suits ordinary page images; the avatar fallbacks pass avatar_webp instead.
 */
function staticImage(path: string, style: ImageStyle = 'static_webp'): string {
  return withImageStyle(`${STATIC_BASE_URL}/${path}`, style, isStaticImage)
}

/**
 * Most entries are single URLs, but downloadHeroDesktopPreviews is an array whose order follows
 * the numbers 1 to 4 in the file names.
 */
export const StaticAssets = {
  logoFire: staticImage(`${PUBLIC}/logo_fire.png`),
  logoWhiteTransparent: staticImage(`${PUBLIC}/logo_white_transparent_512.png`),
  logoRedTransparent: staticImage(`${PUBLIC}/logo_red_transparent_512.png`),
  ovAvatar: staticImage(`${PUBLIC}/ov-avatar.svg`),
  ovPortfolio: staticImage(`${PUBLIC}/ov-portfolio.svg`),
  ovWorkbench: staticImage(`${PUBLIC}/ov-workbench.svg`),
  authTechBackground: staticImage(`${PUBLIC}/ov-auth-tech-background-20260621.jpg`),
  contactWeChatQrCode: staticImage(`${PUBLIC}/contact/wechat-official-account-qrcode-20260717.jpg`),
  invitationPosterPreview: staticImage(
    `${PUBLIC}/invitations/invitation-poster-preview-20260902.png`,
  ),
  invitationPosterDownload: staticImage(
    `${PUBLIC}/invitations/invitation-poster-download-20260902.png`,
  ),
  layerEditorProjectDemo: staticImage(`${PUBLIC}/workspace/layer-editor-project-demo-20260817.png`),
  layerToolOriginal: staticImage(`${LAYER_TOOL_CASE_PATH}/source-original.jpg`),
  layerToolBackground: staticImage(`${LAYER_TOOL_CASE_PATH}/psd-background.webp`),
  layerToolComposite: staticImage(`${LAYER_TOOL_CASE_PATH}/psd-composite.webp`),
  heroDesignerStudio: staticImage(`${PUBLIC}/ov-hero/designer-studio.jpg`),
  homepageWorkflowResult: staticImage(`${PUBLIC}/marketing/mouse-office-result-20260904.png`),
  downloadLocalModelConfig: staticImage(
    `${PUBLIC}/download-hero/download-local-model-config-20260905-5628eccf.png`,
  ),
  heroEarbudsMain: staticImage(`${PUBLIC}/ov-hero/earbuds-main.jpg`),
  heroEarbudsTech: staticImage(`${PUBLIC}/ov-hero/earbuds-tech.png`),
  heroNightRunner: staticImage(`${PUBLIC}/ov-hero/night-runner.jpg`),
  heroEarbudsCandidateA: staticImage(`${PUBLIC}/ov-hero/earbuds-candidate-a.jpg`),
  heroEarbudsCandidateB: staticImage(`${PUBLIC}/ov-hero/earbuds-candidate-b.jpg`),
  heroEarbudsCandidateC: staticImage(`${PUBLIC}/ov-hero/earbuds-candidate-c.jpg`),
  downloadHeroDesktopPreviews: [1, 2, 3, 4].map((n) =>
    staticImage(`${PUBLIC}/download-hero/download-hero-desktop-${n}-20260707.png`),
  ),
}

/** Shown for a missing avatar. */
export const avatarFallbackImages = {
  logoFire: staticImage(`${PUBLIC}/logo_fire.png`, 'avatar_webp'),
  ovAvatar: staticImage(`${PUBLIC}/ov-avatar.svg`, 'avatar_webp'),
}
