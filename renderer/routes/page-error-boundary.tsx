import { Outlet, useLocation } from 'react-router'
import { DesktopWindowFrame } from '../shell/frame/desktop-window-frame'
import { Button } from '../ui/button'
import { ErrorBoundary } from '../ui/feedback/error-boundary'
import { PageError } from '../ui/feedback/page-state'

/** Keeps a crashed page from blanking the window: the sidebar stays, and navigating recovers. */
export function PageErrorBoundary() {
  const { key } = useLocation()
  const fallback = (
    <DesktopWindowFrame>
      <CrashMessage />
    </DesktopWindowFrame>
  )
  return (
    <ErrorBoundary resetKey={key} fallback={fallback}>
      <Outlet />
    </ErrorBoundary>
  )
}

export function CrashMessage() {
  return (
    <PageError text="页面出现异常，请重试。">
      {/* A remount would reuse the cached data or failed lazy import that caused the crash. */}
      <Button onClick={() => window.location.reload()}>重试</Button>
    </PageError>
  )
}
