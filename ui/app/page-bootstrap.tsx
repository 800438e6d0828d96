import { QueryClientProvider } from '@tanstack/react-query'
import { createRoot } from 'react-dom/client'
import { BrowserRouter } from 'react-router'
import { listenBeforeRouter } from '../frame/ask-before-back'
import { AuthProvider } from '../frame/auth-provider'
import { RootErrorBoundary } from '../frame/errors/root-error-boundary'
import { queryClient } from '../frame/query-client'
import { reportCrash } from '../frame/telemetry/crash-reports'
import { startTelemetry } from '../frame/telemetry/start-telemetry'
import { ToastHost } from '../kit/toast'
import { AppRoutes } from './app-routes'
import { keepNumbersWhileScrolling } from './keep-numbers-while-scrolling'
import { refuseDroppedFiles } from './refuse-dropped-files'
import { stopStrayClicks } from './stop-stray-clicks'
import { takeDecimalCommas } from './take-decimal-commas'

/** Starts the page. Not in strict mode: several effects must run only once. */
export function pageBootstrap(container: HTMLElement) {
  startTelemetry()
  refuseDroppedFiles()
  keepNumbersWhileScrolling()
  takeDecimalCommas()
  stopStrayClicks()
  listenBeforeRouter()
  // The boundaries write their own line for each failure, so React's is left out.
  createRoot(container, { onCaughtError: reportCrash }).render(
    <RootErrorBoundary>
      <QueryClientProvider client={queryClient}>
        <AuthProvider multiAccount>
          <ToastHost>
            <BrowserRouter>
              <AppRoutes />
            </BrowserRouter>
          </ToastHost>
        </AuthProvider>
      </QueryClientProvider>
    </RootErrorBoundary>,
  )
}
