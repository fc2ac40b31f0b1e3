/**
 * Runs in pages that the desktop client embeds. The frame has no session, so the client relays its
 * API requests; in a browser they are sent directly.
 */
export const EMBED_SCRIPT = `
const token = new URLSearchParams(location.search).get('desktop_embed_token')
const RELAY_TIMEOUT_MS = 20000

function callApi(method, path, { key, body } = {}) {
  const headers = { 'Content-Type': 'application/json', ...(key && { 'Idempotency-Key': key }) }
  const request = { path, method, headers, body: body && JSON.stringify(body) }
  return token ? relay(request) : fetch(path, request).then((response) => response.json()).then(dataOf)
}

function dataOf({ data, error }) {
  if (error) throw new Error(error.message)
  return data
}

function relay(request) {
  const requestId = 'desktop-' + crypto.randomUUID()
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      removeEventListener('message', receive)
      reject(new Error('桌面端登录状态未响应，请重试。'))
    }, RELAY_TIMEOUT_MS)
    function receive({ source, data }) {
      const isResponse = source === parent && data?.type === 'orvanta.desktop.apiResponse' &&
        data.token === token && data.requestId === requestId
      if (!isResponse) return
      clearTimeout(timer)
      removeEventListener('message', receive)
      data.error ? reject(new Error(data.error.message)) : resolve(data.data)
    }
    addEventListener('message', receive)
    postToClient({ type: 'orvanta.desktop.apiRequest', requestId, request })
  })
}

function postToClient(message) {
  parent.postMessage({ ...message, token }, '*')
}

function show(text) {
  document.getElementById('state').textContent = text
}
`
