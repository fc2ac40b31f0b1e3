/*
 * Lets the user sign in through the system browser and waits for the session. The button asks the
 * client to open the remote login; nothing comes back from there directly. Instead, the page keeps
 * invalidating the current user query until it yields a user, then redirects to the checked
 * target.
 */
import { useMutation, useQueryClient } from '@tanstack/react-query'
import { LogIn } from 'lucide-react'
import { useEffect } from 'react'
import { Navigate, useSearchParams } from 'react-router'
import { Button } from '../../ui/button'
import { MessageLine } from '../../ui/marks'
import { onSingleClick } from '../../ui/on-single-click'
import { desktopClient } from '../desktop-client/desktop-client'
import { errorMessageText } from '../desktop-client/error-message-text'
import { WindowDots } from '../frame/window-dots'
import { BrandLockup } from '../pictures/brand-lockup'
import { CURRENT_USER_KEY, useCurrentUser } from '../queries/current-user'
import loginArt from './login-art.png'
import './login-page.css'
import { safeRedirectPath } from './safe-redirect-path'

/**
 * The slow pace applies until the browser was opened, the fast one afterwards, when a session is
 * expected soon.
 */
const POLL_MS = 5000
const POLL_AFTER_OPENING_MS = 1500

/** Starts the sign-in in the system browser and leaves as soon as the session is there. */
export function DesktopLoginPage() {
  // The parameter comes from the address, so it is reduced to a path of this application before
  // both uses: the remote login and the redirect.
  const target = safeRedirectPath(useSearchParams()[0].get('redirect'))
  const { data: user, isPending } = useCurrentUser()
  const login = useMutation({ mutationFn: () => desktopClient.auth.openRemoteLogin(target) })
  // A failed read leaves `user` undefined, which also counts as signed out here, so polling goes
  // on after an error.
  useSessionPolling(!user, login.isSuccess)

  // `replace` keeps the login page out of the history, so going back doesn't land on it and bounce
  // forward again.
  if (user) return <Navigate to={target} replace />
  return (
    <main className="login-page">
      <div className="window-drag-region" />
      <WindowDots />
      <section className="login-card" aria-label="Orvanta AI 登录">
        <BrandLockup />
        <p className="login-tagline">你的私人设计师，通过对话替你完成设计</p>
        <h1>
          把你的想法，
          <br />
          交给<em>设计师</em>。
        </h1>
        <p className="login-lead">
          <strong>不懂设计，也能从一句话开始。</strong>
          <br />
          聊清需求，确认创意，把想法做成作品。
        </p>
        <Button
          kind="flame"
          size="large"
          icon={LogIn}
          busy={login.isPending}
          disabled={isPending}
          onClick={onSingleClick(login.mutate)}
        >
          登录
        </Button>
        <div className="login-message">
          {login.isSuccess && '已打开 Web 登录页，登录成功后将自动返回。'}
          {login.isError && (
            <MessageLine tone="bad" bare>
              {errorMessageText(login.error, '无法打开远程登录页，请稍后重试')}
            </MessageLine>
          )}
        </div>
      </section>
      <div className="login-art">
        <img src={loginArt} alt="" />
      </div>
    </main>
  )
}

function useSessionPolling(signedOut: boolean, opened: boolean): void {
  const queries = useQueryClient()
  useEffect(() => {
    if (!signedOut) return
    // Invalidating refetches at once, because this page itself has the query mounted.
    const ask = () => void queries.invalidateQueries({ queryKey: CURRENT_USER_KEY })
    // A change of `opened` clears the old timer and starts a new one, so the first question
    // follows 1.5 seconds after the opening succeeded.
    const timer = setInterval(ask, opened ? POLL_AFTER_OPENING_MS : POLL_MS)
    return () => clearInterval(timer)
  }, [signedOut, opened, queries])
}
