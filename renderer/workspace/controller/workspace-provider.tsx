import { useQueryClient } from '@tanstack/react-query'
import { type ReactNode, useLayoutEffect, useState } from 'react'
import { useNavigate } from 'react-router'
import { useLocationPath } from '../../shell/frame/use-location-path'
import { WorkspaceContext } from './use-workspace'
import { createWorkspaceController } from './workspace-controller'

/** Gives the workspace to everything inside for as long as its page is open. */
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
  // Before the first paint, so that what the cache holds shows at once.
  useLayoutEffect(() => {
    controller.start()
    return controller.stop
  }, [controller])
  useLayoutEffect(() => controller.visit(path), [controller, path])

  return <WorkspaceContext value={controller}>{children}</WorkspaceContext>
}
