import { useQueryClient } from '@tanstack/react-query'
import { type ReactNode, useEffectEvent, useLayoutEffect, useState } from 'react'
import { useNavigate } from 'react-router'
import { useLocationPath } from '../../shell/frame/use-location-path'
import { WorkspaceContext } from './use-workspace'
import { createWorkspaceController } from './workspace-controller'
import { useWorkspaceSession } from './workspace-session'

/** Runs the workspace controller while mounted. The session keeps it for the next visit. */
export function WorkspaceProvider({ children }: { children: ReactNode }) {
  const queryClient = useQueryClient()
  const session = useWorkspaceSession()
  const navigate = useNavigate()
  const path = useLocationPath()
  const [isStarted, setStarted] = useState(false)
  const [controller] = useState(() => {
    session.controller ??= createWorkspaceController({
      queryClient,
      unsentWork: session.unsentWork,
      page: { document, window },
      showToastElsewhere: (toast) => session.toast.setState({ toast }),
    })
    return session.controller
  })
  // The project's URL replaces the brief's: Back would lead to an empty brief.
  const start = useEffectEvent(() => {
    session.toast.setState({ toast: undefined })
    controller.start(path, (target) => void navigate(target, { replace: true }))
  })
  // The controller starts in a layout effect, so that the first paint has the cached data.
  useLayoutEffect(() => {
    start()
    setStarted(true)
    return controller.stop
  }, [controller])
  useLayoutEffect(() => controller.visit(path), [controller, path])

  return <WorkspaceContext value={controller}>{isStarted && children}</WorkspaceContext>
}
