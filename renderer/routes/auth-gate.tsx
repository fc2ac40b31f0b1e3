import { Navigate, Outlet } from 'react-router'
import { FlameLogo } from '../images/brand/flame-logo'
import { useLocationPath } from '../shell/frame/use-location-path'
import { WindowDots } from '../shell/frame/window-dots'
import { Button } from '../ui/button'
import { InlineAlert } from '../ui/feedback/inline-alert'
import './auth-gate.css'
import { useCurrentUser } from '../api/queries/current-user'

/** Renders its child routes for a signed-in user and redirects anyone else to the login page. */
export function AuthGate() {
  const { data: user, isPending, refetch } = useCurrentUser()
  const path = useLocationPath()

  if (user) return <Outlet />
  if (user === null) {
    // Sign-out has already navigated to the login page; the router has yet to catch up.
    const isSigningOut = window.location.pathname === '/login'
    return isSigningOut ? null : (
      <Navigate to={`/login?redirect=${encodeURIComponent(path)}`} replace />
    )
  }
  return (
    <div className="auth-gate">
      <div className="window-drag-region" />
      <WindowDots />
      {isPending ? (
        <div className="auth-gate-state ov-delayed" role="status">
          <FlameLogo color="red" />
          正在确认登录状态...
        </div>
      ) : (
        <div className="auth-gate-state">
          <InlineAlert tone="error" plain>
            暂时无法确认登录状态，请检查连接后重试。
          </InlineAlert>
          <Button onClick={() => refetch()}>重新连接</Button>
        </div>
      )}
    </div>
  )
}
