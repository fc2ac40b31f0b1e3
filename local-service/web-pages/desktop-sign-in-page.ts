import { signedInAccount } from '../accounts/sessions'
import { issueSignInToken } from '../accounts/sign-in-token'
import type { Route } from '../http/route'
import type { Records } from '../records/records'
import { html } from './html'
import { page, seeOther } from './page'

/** Transfers the web sign-in to the desktop client through the client's deep link. */
export function desktopSignInPage(records: Records): Route {
  return {
    method: 'GET',
    pattern: '/desktop-login',
    handle({ path, query, headers }) {
      const account = signedInAccount(records, headers)
      if (!account)
        return seeOther(`/login?${new URLSearchParams({ redirect: `${path}?${query}` })}`)
      const link = linkWithToken(query.get('redirect'), () => issueSignInToken(records, account.id))
      if (!link) {
        return page(
          '登录桌面端',
          html`<h1>登录链接无效</h1><p>请回到桌面客户端，重新点击“登录”。</p>`,
          {
            narrow: true,
            status: 400,
          },
        )
      }
      return page(
        '登录桌面端',
        html`<h1>${account.displayName}，你好</h1>
        <p>正在打开 OrvantaAI 桌面客户端。</p>
        <p><a class="button main" id="open-client" href="${link}">打开客户端</a></p>
        <p class="note">没有反应？这台电脑可能不会转交 orvanta: 链接。客户端开着时，在项目文件夹里运行：</p>
        <pre id="deliver-by-hand">npm start -- '${link}'</pre>
        <script>location.href = document.getElementById('open-client').href</script>`,
        { narrow: true },
      )
    },
  }
}

/** Adds a token to the client's deep link. Returns undefined for any other URL. */
export function linkWithToken(link: string | null, issue: () => string): string | undefined {
  if (!link || !URL.canParse(link)) return undefined
  const url = new URL(link)
  if (url.protocol !== 'orvanta:' || url.host !== 'auth' || url.pathname !== '/login') {
    return undefined
  }
  url.searchParams.set('token', issue())
  // The page shows the link inside single quotes in a shell command.
  return url.href.replaceAll("'", '%27')
}
