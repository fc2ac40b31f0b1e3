import { QueryClientProvider } from '@tanstack/react-query'
import { createRoot } from 'react-dom/client'
import { BrowserRouter } from 'react-router'
import { currentUserQuery } from './api/queries/current-user'
import { appQueryClient } from './routes/app-query-client'
import { AppRoutes } from './routes/app-routes'
import { CrashMessage } from './routes/page-error-boundary'
import { storeUpdateRecovery } from './routes/store-update-recovery'
import { FinalSavesProvider } from './shell/layer-routes/final-saves'
import { ErrorBoundary } from './ui/feedback/error-boundary'
import { preventStrayUndo } from './ui/fields/prevent-stray-undo'
import './ui/tokens.css'
import './ui/base.css'

const MAX_USER_WAIT_MS = 150

// Pages read the recovered draft on mount, so it must be stored first. A brief wait for the
// current-user query usually lets the first render show the page instead of the sign-in check.
await Promise.all([
  storeUpdateRecovery(),
  Promise.race([
    appQueryClient.prefetchQuery(currentUserQuery),
    new Promise((resolve) => setTimeout(resolve, MAX_USER_WAIT_MS)),
  ]),
])

document.addEventListener('beforeinput', preventStrayUndo)

createRoot(document.getElementById('root')!).render(
  <QueryClientProvider client={appQueryClient}>
    <BrowserRouter>
      <ErrorBoundary fallback={<CrashMessage />}>
        <FinalSavesProvider>
          <AppRoutes />
        </FinalSavesProvider>
      </ErrorBoundary>
    </BrowserRouter>
  </QueryClientProvider>,
)
