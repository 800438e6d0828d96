/** The parts of the crash-report client in use; importing it whole would bring all of it. */
export { captureException, init, setUser } from '@sentry/react'
