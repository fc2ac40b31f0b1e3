/*
 * Signs the user in through the system browser. The button asks the desktop client to open the
 * remote login, passing the path to return to. No session comes back from that call; instead the
 * page keeps refetching the current-user query until it yields a user and then navigates to that
 * path. The query cache is thus the link between the polling and the redirect.
 */
import { useMutation, useQueryClient } from '@tanstack/react-query'
import { LogIn } from 'lucide-react'
import { useEffect } from 'react'
import { Navigate, useSearchParams } from 'react-router'
import { desktopClient } from '../api/client/desktop-client'
import { errorMessageText } from '../api/client/error-message-text'
import { CURRENT_USER_KEY, useCurrentUser } from '../api/queries/current-user'
import { BrandLockup } from '../images/brand/brand-lockup'
import { WindowDots } from '../shell/frame/window-dots'
import { Button } from '../ui/button'
import { InlineAlert } from '../ui/feedback/inline-alert'
import { onSingleClick } from '../ui/on-single-click'
import loginArt from './login-art.png'
import './login-page.css'
import { safeRedirectPath } from './safe-redirect-path'

/**
 * Polling runs at this slower pace even before the button is pressed, so a session that appears by
 * other means is noticed too.
 */
const POLL_MS = 5000
const POLL_AFTER_OPENING_MS = 1500

/** Opens the sign-in page in the system browser and redirects once there is a session. */
export function DesktopLoginPage() {
  // The same path goes to the remote login and to the final redirect, so both lead to one
  // destination.
  const target = safeRedirectPath(useSearchParams()[0].get('redirect'))
  const { data: user, isPending } = useCurrentUser()
  const login = useMutation({ mutationFn: () => desktopClient.auth.openRemoteLogin(target) })
  // A user that is still unknown counts as signed out here, so a failed check is repeated by the
  // polling as well. `isSuccess` means only that the login page was opened, not that the user has
  // signed in.
  useSessionPolling(!user, login.isSuccess)

  // `replace` takes the login page's place in the history, so going back does not return to it.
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
          variant="primary"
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
            <InlineAlert tone="error" plain>
              {errorMessageText(login.error, '无法打开远程登录页，请稍后重试')}
            </InlineAlert>
          )}
        </div>
      </section>
      <div className="login-art">
        <img src={loginArt} alt="" />
      </div>
    </main>
  )
}

function useSessionPolling(signedOut: boolean, isLoginPageOpen: boolean): void {
  const queryClient = useQueryClient()
  useEffect(() => {
    if (!signedOut) return
    // Invalidating makes a query that is in use refetch, and this page uses it through
    // `useCurrentUser`, so a new user rerenders the page.
    const refetchUser = () => void queryClient.invalidateQueries({ queryKey: CURRENT_USER_KEY })
    // A change of pace reruns the effect, which clears the old timer first. If the login page
    // opens 3 s into a 5 s wait, that wait is dropped and the next check comes about 1.5 s later.
    const timer = setInterval(refetchUser, isLoginPageOpen ? POLL_AFTER_OPENING_MS : POLL_MS)
    return () => clearInterval(timer)
  }, [signedOut, isLoginPageOpen, queryClient])
}
