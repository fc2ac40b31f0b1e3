import { Navigate, Outlet } from 'react-router'
import { Button } from '../../ui/button'
import { MessageLine } from '../../ui/marks'
import { useLocationPath } from '../frame/location-path'
import { WindowDots } from '../frame/window-dots'
import { FlameLogo } from '../pictures/flame-logo'
import './auth-gate.css'
import { useCurrentUser } from '../queries/current-user'

/** Shows the pages behind it to a signed-in user and sends anyone else to the login page. */
export function AuthGate() {
  const { data: user, isPending, refetch } = useCurrentUser()
  const path = useLocationPath()

  if (user) return <Outlet />
  if (user === null) {
    // A sign-out has asked for the login page itself; the router is only not there yet.
    const leaving = window.location.pathname === '/login'
    return leaving ? null : <Navigate to={`/login?redirect=${encodeURIComponent(path)}`} replace />
  }
  return (
    <div className="auth-gate">
      <div className="window-drag-region" />
      <WindowDots />
      {isPending ? (
        <div className="auth-gate-state ov-late" role="status">
          <FlameLogo colour="red" />
          正在确认登录状态...
        </div>
      ) : (
        <div className="auth-gate-state">
          <MessageLine tone="bad" bare>
            暂时无法确认登录状态，请检查连接后重试。
          </MessageLine>
          <Button onClick={() => refetch()}>重新连接</Button>
        </div>
      )}
    </div>
  )
}
