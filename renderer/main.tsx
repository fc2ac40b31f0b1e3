import { QueryClientProvider } from '@tanstack/react-query'
import { createRoot } from 'react-dom/client'
import { BrowserRouter } from 'react-router'
import { currentUserQuery } from './shell/queries/current-user'
import { appQueryClient } from './shell/routes/app-query-client'
import { AppRoutes } from './shell/routes/app-routes'
import { storeUpdateRecovery } from './shell/routes/store-update-recovery'
import './ui/tokens.css'
import './ui/base.css'

const LONGEST_WAIT_MS = 150

// A page reads the recovered draft when it mounts, so it must be stored before. Who the user is
// mostly arrives with it, and the first thing drawn is then the page and not that question.
await Promise.all([
  storeUpdateRecovery(),
  Promise.race([
    appQueryClient.prefetchQuery(currentUserQuery),
    new Promise((resolve) => setTimeout(resolve, LONGEST_WAIT_MS)),
  ]),
])

createRoot(document.getElementById('root')!).render(
  <QueryClientProvider client={appQueryClient}>
    <BrowserRouter>
      <AppRoutes />
    </BrowserRouter>
  </QueryClientProvider>,
)
