/*
 * Maps the addresses of the application to its pages. `AuthGate` is a route without a path that
 * wraps the pages needing a user, while the login page stays outside it, since the gate redirects
 * there. An unknown address goes to the index. Apart from the index and login pages, the pages are
 * loaded on their first visit, and `Suspense` shows nothing until they arrive.
 */
import { lazy, Suspense } from 'react'
import { Navigate, Route, Routes } from 'react-router'
import { DesktopIndexPage } from '../../workspace/home/desktop-index-page'
import { SidebarHistoryProvider } from '../frame/sidebar-history-provider'
import { AuthGate } from './auth-gate'
import { DesktopLoginPage } from './login-page'
import { useRuntimeClasses } from './runtime-classes'

// The first page is part of the first file: React holds back for 300 ms what it has to wait for.
const AgentWorkspace = lazy(async () => {
  // `lazy` expects a module with a default export, so the named one is wrapped here, as for the
  // pages below.
  const { AgentWorkspace } = await import('../../workspace/page/agent-workspace')
  return { default: AgentWorkspace }
})
const DesktopDiscoverPage = lazy(async () => {
  const { DesktopDiscoverPage } = await import('../embedded-pages/discover-page')
  return { default: DesktopDiscoverPage }
})
const LayerToolGuidePage = lazy(async () => {
  const { LayerToolGuidePage } = await import('../embedded-pages/layer-tool-page')
  return { default: LayerToolGuidePage }
})
const ImageModelsPage = lazy(async () => {
  const { ImageModelsPage } = await import('../model-settings/image-models-page')
  return { default: ImageModelsPage }
})
/**
 * Serves two routes. The one for a project passes `blankProject`; the other carries a document id
 * in its path. One lazy component means that both share a single load.
 */
const LayerEditorRouteFrame = lazy(async () => {
  const { LayerEditorRouteFrame } = await import('../layer-routes/layer-editor-route-frame')
  return { default: LayerEditorRouteFrame }
})

export function AppRoutes() {
  // Called above the routes, so it runs on the login page as well as behind the gate.
  useRuntimeClasses()
  return (
    <SidebarHistoryProvider>
      <Suspense>
        <Routes>
          <Route path="/login" element={<DesktopLoginPage />} />
          <Route element={<AuthGate />}>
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
          <Route path="*" element={<Navigate to="/index" replace />} />
        </Routes>
      </Suspense>
    </SidebarHistoryProvider>
  )
}
