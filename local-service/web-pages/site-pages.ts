/*
 * Provides static information pages and the account settings form. The static ones need no
 * session, while reading or saving settings without one redirects to the login page, which leads
 * back afterwards. Saving writes the account record and then redirects to the form, which shows
 * the stored values.
 */
import { signedInAccount } from '../accounts/sessions'
import type { Route, ServiceRequest } from '../http/route'
import type { Records } from '../records/records'
import { type Html, html } from './html'
import { page, seeOther } from './page'

/** The pages that the client opens in the system browser. */
export function sitePages(records: Records): Route[] {
  return [
    plainPage(
      '/',
      '首页',
      html`<h1>把你的想法，交给设计师。</h1>
      <p>不懂设计，也能从一句话开始。聊清需求，确认创意，把想法做成作品。</p>
      <p><a class="button main" href="/index">发现设计师</a></p>`,
    ),
    plainPage(
      '/contact',
      '联系我们',
      html`<h1>联系我们</h1><p>工作日 9:30 到 18:30，一般当天回复。</p><p>hello@orvanta.example</p>`,
    ),
    plainPage(
      '/invite',
      '邀请注册',
      html`<h1>邀请注册</h1><p>把这个地址发给朋友，注册后就能开始第一份委托。</p><pre>/register</pre>`,
    ),
    plainPage(
      '/billing/recharge',
      '充值',
      html`<h1>充值</h1><p>本地服务不计积分，生成图片不收费用。回到客户端重试任务即可。</p>`,
    ),
    {
      method: 'GET',
      pattern: '/settings',
      handle(request) {
        const account = signedInAccount(records, request.headers)
        if (!account) return seeOther('/login?redirect=/settings')
        return page(
          '账号设置',
          html`<h1>账号设置</h1>
          <form method="post">
            <label>昵称 <input name="display_name" value="${account.displayName}" maxlength="24" required></label>
            <label class="check"><input type="checkbox" name="is_vip" ${account.isVip && 'checked'}> VIP 会员</label>
            <div><button class="main">保存</button></div>
          </form>
          <form method="post" action="/logout"><div><button>退出登录</button></div></form>`,
        )
      },
    },
    { method: 'POST', pattern: '/settings', handle: saveSettings },
  ]

  function saveSettings({ headers, body }: ServiceRequest) {
    const account = signedInAccount(records, headers)
    if (!account) return seeOther('/login?redirect=/settings')
    const form = new URLSearchParams(body.toString('utf8'))
    // A blank or missing name keeps the current one.
    const displayName = form.get('display_name')?.trim() || account.displayName
    // Browsers omit unchecked boxes from a form post, so absence means false. The spread carries
    // over the id, password hash and other fields that the form does not contain.
    records.accounts.put({ ...account, displayName, isVip: form.has('is_vip') })
    return seeOther('/settings')
  }
}

/**
 * The content is built once when the routes are created, and each request wraps it in the page
 * shell again, so it must not depend on the visitor.
 */
function plainPage(path: string, title: string, content: Html): Route {
  return { method: 'GET', pattern: path, handle: () => page(title, content) }
}
