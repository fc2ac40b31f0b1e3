import { useQueryClient } from '@tanstack/react-query'
import { type ReactNode, useLayoutEffect, useState } from 'react'
import { useNavigate } from 'react-router'
import { useLocationPath } from '../../shell/frame/use-location-path'
import { WorkspaceContext } from './use-workspace'
import { createWorkspaceController } from './workspace-controller'

/** Creates the workspace controller and runs it while mounted. */
export function WorkspaceProvider({ children }: { children: ReactNode }) {
  const queryClient = useQueryClient()
  const navigate = useNavigate()
  const path = useLocationPath()
  const [controller] = useState(() =>
    createWorkspaceController({
      queryClient,
      path,
      navigate,
      page: { document, window },
    }),
  )
  // The controller starts in a layout effect, so that the first paint has the cached data.
  useLayoutEffect(() => {
    controller.start()
    return controller.stop
  }, [controller])
  useLayoutEffect(() => controller.visit(path), [controller, path])

  return <WorkspaceContext value={controller}>{children}</WorkspaceContext>
}
