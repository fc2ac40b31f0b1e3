/*
 * Maps the app's paths to pages and wraps them in the providers they share. Every page but login
 * passes through `AuthGate` and then `PageErrorBoundary`; unknown paths are sent to `/index` and
 * so meet the same gate. The home and login pages are imported statically, while the others are
 * fetched when first rendered.
 */
import { lazy, Suspense } from 'react'
import { Navigate, Route, Routes } from 'react-router'
import { SidebarHistoryProvider } from '../shell/frame/sidebar/sidebar-history-provider'
import { WorkspaceSessionProvider } from '../workspace/controller/workspace-session'
import { DesktopIndexPage } from '../workspace/home/desktop-index-page'
import { AuthGate } from './auth-gate'
import { DesktopLoginPage } from './login-page'
import { PageErrorBoundary } from './page-error-boundary'
import { useRuntimeClasses } from './use-runtime-classes'

// The home page is not lazy: React throttles the reveal of suspended content by 300 ms.
const AgentWorkspace = lazy(async () => {
  // `lazy` needs a module with a default export, but the page is a named one, hence the wrapper
  // object. The inner constant shadows the outer one only within this function.
  const { AgentWorkspace } = await import('../workspace/page/agent-workspace')
  return { default: AgentWorkspace }
})
const DesktopDiscoverPage = lazy(async () => {
  const { DesktopDiscoverPage } = await import('../shell/embedded-pages/discover-page')
  return { default: DesktopDiscoverPage }
})
const LayerToolGuidePage = lazy(async () => {
  const { LayerToolGuidePage } = await import('../shell/embedded-pages/layer-tool-page')
  return { default: LayerToolGuidePage }
})
const ImageModelsPage = lazy(async () => {
  const { ImageModelsPage } = await import('../shell/model-settings/image-models-page')
  return { default: ImageModelsPage }
})
/**
 * Two routes render this component. React keeps the loaded module, so moving from one to the other
 * does not load it again.
 */
const LayerEditorRouteFrame = lazy(async () => {
  const { LayerEditorRouteFrame } = await import('../shell/layer-routes/layer-editor-route-frame')
  return { default: LayerEditorRouteFrame }
})

export function AppRoutes() {
  useRuntimeClasses()
  // The providers sit outside `Suspense` and the routes, so their state outlives page changes and
  // the loading of a lazy page. Login must stay outside `AuthGate`, which sends signed-out users
  // there; inside it they would never reach the form.
  return (
    <SidebarHistoryProvider>
      <WorkspaceSessionProvider>
        <Suspense>
          <Routes>
            <Route path="/login" element={<DesktopLoginPage />} />
            <Route element={<AuthGate />}>
              <Route element={<PageErrorBoundary />}>
                <Route path="/index" element={<DesktopIndexPage />} />
                <Route path="/agent" element={<AgentWorkspace />} />
                <Route path="/discover" element={<DesktopDiscoverPage />} />
                <Route path="/home/tools/layer-editor" element={<LayerToolGuidePage />} />
                <Route path="/models" element={<ImageModelsPage />} />
                <Route
                  path="/agent/layer-editor/project/:projectId"
                  element={<LayerEditorRouteFrame blankProject />}
                />
                <Route path="/agent/layer-editor/:documentId" element={<LayerEditorRouteFrame />} />
              </Route>
            </Route>
            <Route path="*" element={<Navigate to="/index" replace />} />
          </Routes>
        </Suspense>
      </WorkspaceSessionProvider>
    </SidebarHistoryProvider>
  )
}
