import { QueryClientProvider } from '@tanstack/react-query'
import { createRoot } from 'react-dom/client'
import { BrowserRouter } from 'react-router'
import { appQueryClient } from './shell/routes/app-query-client'
import { AppRoutes } from './shell/routes/app-routes'
import { storeUpdateRecovery } from './shell/routes/store-update-recovery'
import './ui/tokens.css'
import './ui/base.css'

// A page reads the recovered draft when it mounts, so it must be stored before.
await storeUpdateRecovery()

createRoot(document.getElementById('root')!).render(
  <QueryClientProvider client={appQueryClient}>
    <BrowserRouter>
      <AppRoutes />
    </BrowserRouter>
  </QueryClientProvider>,
)
