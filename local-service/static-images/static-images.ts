/*
 * Maps the path of each static image to a function that draws it. Storing functions instead of
 * drawings puts off the work until an image is requested, except for the avatars, which already
 * exist and are only handed out. Several paths may share one function and then show the same
 * image. The paths are relative: the routes put the static folder in front and read the extension
 * to choose the format.
 */
import { composeImage } from '../images/compose-poster'
import { DESIGNER_AVATARS, GUEST_AVATAR } from './avatars'
import { FLAME_RED, logo } from './brand'
import { deliveryWindow, homeWindow, layersWindow, modelsWindow } from './client-window'
import { type Drawing, drawing, poster } from './drawing'
import {
  contactCard,
  earbuds,
  invitation,
  nightRunner,
  officeMouse,
  posterGallery,
  studio,
} from './showcase'

const PUBLIC = 'frontend/public'
/**
 * The three images of the layer tool example share this folder.
 */
const LAYER_TOOL_CASE = `${PUBLIC}/tools/layer-editor-case-20260905-e03ab0fd`
/**
 * Used for both the full poster and its background, so that the two line up exactly. The ratio is
 * 3:4, like the default for posters.
 */
const CASE_SIZE = { width: 864, height: 1152 }

/** Every static image by path, rendered on demand. */
export const STATIC_IMAGES: Readonly<Record<string, () => Drawing>> = {
  // Functions that take arguments are wrapped so that they run on request, while those without
  // arguments are listed directly.
  [`${PUBLIC}/logo_fire.png`]: () => logo(FLAME_RED),
  [`${PUBLIC}/logo_white_transparent_512.png`]: () => logo('#ffffff'),
  [`${PUBLIC}/logo_red_transparent_512.png`]: () => logo(FLAME_RED),
  // Hands out the same object each time, so callers must not modify it. The same goes for the
  // designer avatars below.
  [`${PUBLIC}/ov-avatar.svg`]: () => GUEST_AVATAR,
  [`${PUBLIC}/ov-portfolio.svg`]: posterGallery,
  [`${PUBLIC}/ov-workbench.svg`]: deliveryWindow,
  [`${PUBLIC}/ov-auth-tech-background-20260621.jpg`]: posterGallery,
  [`${PUBLIC}/contact/wechat-official-account-qrcode-20260717.jpg`]: contactCard,
  // One design in two sizes: 600 by 800 for the preview and 1500 by 2000 for the download.
  [`${PUBLIC}/invitations/invitation-poster-preview-20260902.png`]: () => invitation(600),
  [`${PUBLIC}/invitations/invitation-poster-download-20260902.png`]: () => invitation(1500),
  [`${PUBLIC}/workspace/layer-editor-project-demo-20260817.png`]: layersWindow,
  [`${LAYER_TOOL_CASE}/source-original.jpg`]: layerToolPoster,
  [`${LAYER_TOOL_CASE}/psd-background.webp`]: layerToolBackground,
  [`${LAYER_TOOL_CASE}/psd-composite.webp`]: layerToolPoster,
  [`${PUBLIC}/ov-hero/designer-studio.jpg`]: studio,
  // The five earbud images share one scene and differ only in their colours.
  [`${PUBLIC}/ov-hero/earbuds-main.jpg`]: () =>
    earbuds({ ground: ['#4a6f9c', '#1c2f4a'], body: '#f8f7f3', shade: '#c6c3b9' }),
  [`${PUBLIC}/ov-hero/earbuds-tech.png`]: () =>
    earbuds({ ground: ['#4a4a47', '#1d1d1b'], body: '#85837a', shade: '#383836' }),
  [`${PUBLIC}/ov-hero/earbuds-candidate-a.jpg`]: () =>
    earbuds({ ground: ['#f6e8c8', '#dfc590'], body: '#fffefb', shade: '#d6d3ca' }),
  [`${PUBLIC}/ov-hero/earbuds-candidate-b.jpg`]: () =>
    earbuds({ ground: ['#e3ecdc', '#a9c09f'], body: '#2f5340', shade: '#1b3427' }),
  [`${PUBLIC}/ov-hero/earbuds-candidate-c.jpg`]: () =>
    earbuds({ ground: ['#ea7b3c', '#b6461b'], body: '#fff1d3', shade: '#e2c992' }),
  [`${PUBLIC}/ov-hero/night-runner.jpg`]: nightRunner,
  [`${PUBLIC}/marketing/mouse-office-result-20260904.png`]: officeMouse,
  [`${PUBLIC}/download-hero/download-local-model-config-20260905-5628eccf.png`]: modelsWindow,
  [`${PUBLIC}/download-hero/download-hero-desktop-1-20260707.png`]: homeWindow,
  [`${PUBLIC}/download-hero/download-hero-desktop-2-20260707.png`]: deliveryWindow,
  [`${PUBLIC}/download-hero/download-hero-desktop-3-20260707.png`]: layersWindow,
  [`${PUBLIC}/download-hero/download-hero-desktop-4-20260707.png`]: modelsWindow,
  'designs/assets/avatars/qinghe.png': () => DESIGNER_AVATARS.qinghe,
  'designs/assets/avatars/mobai.png': () => DESIGNER_AVATARS.mobai,
  'designs/assets/avatars/ayan.png': () => DESIGNER_AVATARS.ayan,
  'designs/assets/avatars/suxiaoman.png': () => DESIGNER_AVATARS.suxiaoman,
}

/**
 * Stands for both the original and the composite, which are therefore identical. The table above
 * can refer to it because function declarations are hoisted; a const at this place would fail when
 * the module loads.
 */
function layerToolPoster(): Drawing {
  return drawing(
    CASE_SIZE.width,
    CASE_SIZE.height,
    poster('persimmon-cover', { x: 0, y: 0, ...CASE_SIZE }),
  )
}

/**
 * Takes only the artwork out of the composed image, so anything else that composeImage returns
 * stays out of the background. Poster and size must match layerToolPoster, or the two would not
 * fit over each other.
 */
function layerToolBackground(): Drawing {
  const { artwork } = composeImage({
    poster: 'persimmon-cover',
    ...CASE_SIZE,
    headline: '',
    version: 1,
  })
  return drawing(CASE_SIZE.width, CASE_SIZE.height, artwork)
}
