/*
 * Handles signing in, registering and signing out with server-rendered forms. A successful login
 * or registration starts a session and redirects with its cookie, while a failure renders the same
 * form again with a message. The redirect target travels in the query string throughout: the forms
 * post back to their own URL, and the links between them copy the query.
 */
import type { Account } from '../accounts/account'
import { DEMO_LOGIN_NAME, DEMO_PASSWORD } from '../accounts/demo-account'
import { hashPassword, verifyPassword } from '../accounts/password'
import {
  endSession,
  expiredSessionCookieHeader,
  sessionCookieHeader,
  signedInAccount,
  startSession,
} from '../accounts/sessions'
import type { Route, ServiceRequest, ServiceResponse } from '../http/route'
import { newId } from '../records/new-id'
import type { Records } from '../records/records'
import { pageAfterSignIn } from './after-sign-in'
import { html } from './html'
import { page, seeOther } from './page'

export function signInPages(records: Records): Route[] {
  return [
    {
      method: 'GET',
      pattern: '/login',
      handle(request) {
        const { query, headers } = request
        const next = pageAfterSignIn(query.get('redirect'))
        // Someone already signed in skips the form and goes straight to the target.
        return signedInAccount(records, headers) ? seeOther(next) : signInForm(request)
      },
    },
    {
      method: 'POST',
      pattern: '/login',
      handle(request) {
        const form = new URLSearchParams(request.body.toString('utf8'))
        const account = accountNamed(records, form.get('name'))
        // An unknown name and a wrong password give the same message, so the form does not
        // disclose which accounts exist. A missing password is checked as an empty string.
        if (!account || !verifyPassword(form.get('password') ?? '', account.passwordHash)) {
          return signInForm(request, '账号或密码不对，请再试一次。')
        }
        return signIn(request, account)
      },
    },
    { method: 'GET', pattern: '/register', handle: (request) => registerForm(request) },
    {
      method: 'POST',
      pattern: '/register',
      handle(request) {
        const form = new URLSearchParams(request.body.toString('utf8'))
        const name = (form.get('name') ?? '').trim()
        const password = form.get('password') ?? ''
        // Repeats the form's own limits, since a request need not come from that form. The name is
        // trimmed first, so blanks alone are refused; the password is taken as typed, and five
        // characters are too few.
        if (!name || password.length < 6) {
          return registerForm(request, '请填写账号，以及至少 6 位的密码。')
        }
        // Must come before the put: login looks accounts up by name and takes the first match, so
        // a duplicate could not be reached.
        if (accountNamed(records, name)) return registerForm(request, '这个账号已经有人使用。')
        const account = records.accounts.put({
          id: newId('user'),
          loginName: name,
          passwordHash: hashPassword(password),
          displayName: name,
          avatarUrl: '',
          isVip: false,
          role: 'user',
        })
        return signIn(request, account)
      },
    },
    {
      method: 'POST',
      pattern: '/logout',
      handle({ headers }) {
        // Ends the session in the records, and the redirect then makes the browser drop its
        // cookie.
        endSession(records, headers)
        return seeOther('/login', expiredSessionCookieHeader())
      },
    },
  ]

  // The target goes through pageAfterSignIn here too, because the query of a POST is just as much
  // user input as that of the GET.
  function signIn({ query }: ServiceRequest, account: Account): ServiceResponse {
    const { cookieValue } = startSession(records, account.id)
    return seeOther(pageAfterSignIn(query.get('redirect')), sessionCookieHeader(cookieValue))
  }
}

/**
 * Trims the name given, so " lin " finds lin, but compares case-sensitively. A null name matches
 * no account.
 */
function accountNamed(records: Records, name: string | null): Account | undefined {
  return records.accounts.all().find(({ loginName }) => loginName === name?.trim())
}

function signInForm({ query }: ServiceRequest, error?: string): ServiceResponse {
  return page(
    '登录',
    html`<h1>登录</h1>
    <form method="post">
      <label>账号 <input name="name" autocomplete="username" value="${DEMO_LOGIN_NAME}" required autofocus></label>
      <label>密码 <input name="password" type="password" autocomplete="current-password" value="${DEMO_PASSWORD}" required></label>
      ${error && html`<p class="error" role="alert">${error}</p>`}
      <button class="main">登录</button>
    </form>
    <p class="note">本地服务已填好演示账号，可直接登录。<a href="/register?${query}">注册新账号</a></p>`,
    { narrow: true, status: error ? 401 : 200 },
  )
}

function registerForm({ query }: ServiceRequest, error?: string): ServiceResponse {
  return page(
    '注册',
    html`<h1>注册</h1>
    <form method="post">
      <label>账号 <input name="name" autocomplete="username" maxlength="24" required autofocus></label>
      <label>密码 <input name="password" type="password" autocomplete="new-password" minlength="6" required></label>
      ${error && html`<p class="error" role="alert">${error}</p>`}
      <button class="main">注册并登录</button>
    </form>
    <p class="note">已有账号？<a href="/login?${query}">去登录</a></p>`,
    { narrow: true, status: error ? 400 : 200 },
  )
}
