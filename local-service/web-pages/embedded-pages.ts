/*
 * Builds two pages whose inline scripts talk to the API and to the desktop client. Each script is
 * the shared embed script followed by the page's own part, which relies on its token, callApi,
 * show and postToClient. With an embed token, actions are posted to the parent window; without
 * one, the page shows a hint to use the client.
 */
import type { Route } from '../http/route'
import { EMBED_SCRIPT } from './embed-script'
import { html } from './html'
import { page } from './page'

const CASE_FOLDER =
  '/static/v20260615-lossless/frontend/public/tools/layer-editor-case-20260905-e03ab0fd'

/** The pages that the desktop client shows in a frame; a browser can open them too. */
export function embeddedPages(): Route[] {
  return [
    {
      method: 'GET',
      pattern: '/index',
      handle: ({ query }) =>
        page(
          '发现设计师',
          html`<h1>发现设计师</h1>
          <p id="state" role="status">正在加载设计师…</p>
          <div class="cards" id="designers"></div>
          <template id="designer">
            <article class="card">
              <header><img class="avatar" alt=""><h2></h2><span class="note"></span></header>
              <p></p>
              <button>找 TA 设计</button>
            </article>
          </template>
          <script>${{ markup: EMBED_SCRIPT + DISCOVER_SCRIPT }}</script>`,
          { embedded: query.has('desktop_embed') },
        ),
    },
    {
      method: 'GET',
      pattern: '/home/tools/layer-editor',
      handle: ({ query }) =>
        page(
          '图层编辑',
          html`<h1>图层编辑</h1>
          <p>上传一张图片，文字、主体和背景会分成图层，可以单独移动、改字和导出。</p>
          <div class="images">
            <figure><img src="${CASE_FOLDER}/source-original.jpg" alt="原图"><figcaption class="note">原图</figcaption></figure>
            <figure><img src="${CASE_FOLDER}/psd-background.webp" alt="分离出的背景"><figcaption class="note">背景</figcaption></figure>
            <figure><img src="${CASE_FOLDER}/psd-composite.webp" alt="图层合成"><figcaption class="note">图层合成</figcaption></figure>
          </div>
          <p><button class="main" id="start">开始图层编辑</button></p>
          <p id="state" role="status"></p>
          <script>${{ markup: EMBED_SCRIPT + LAYER_TOOL_SCRIPT }}</script>`,
          { embedded: query.has('desktop_embed') },
        ),
    },
  ]
}

/**
 * Fills one clone of the page's template per designer. Names and messages are set through
 * textContent, so markup in them appears as plain text. The final catch shows a failed request,
 * including a relay timeout, in the status line.
 */
const DISCOVER_SCRIPT = `
callApi('GET', '/api/designers').then(({ items }) => {
  show('点选一位，从一句话开始。')
  for (const designer of items) {
    const card = document.getElementById('designer').content.cloneNode(true)
    card.querySelector('img').src = designer.avatar_url
    card.querySelector('h2').textContent = designer.name
    card.querySelector('span').textContent = designer.direction_label
    card.querySelector('p').textContent = designer.opening_message
    card.querySelector('button').onclick = () => token
      ? postToClient({ type: 'orvanta.desktop.openAgent', designerId: designer.id })
      : show('请在桌面客户端里开始委托。')
    document.getElementById('designers').append(card)
  }
}).catch((error) => show(error.message))
`

/**
 * The key is made once per page load, outside the click handler, so a retry after a failed attempt
 * sends the same Idempotency-Key. The button stays disabled while a request runs and is enabled
 * again after success or failure.
 */
const LAYER_TOOL_SCRIPT = `
const start = document.getElementById('start')
const key = 'layer-project:' + crypto.randomUUID()
start.onclick = async () => {
  start.disabled = true
  show('正在创建图层编辑项目…')
  try {
    const { project } = await callApi('POST', '/api/v2/layer-projects', { key, body: {} })
    show('')
    if (token) postToClient({ type: 'orvanta.desktop.openLayerEditorProject', projectId: project.id })
    else show('项目已创建，请在桌面客户端里打开。')
  } catch (error) {
    show(error.message)
  }
  start.disabled = false
}
`
