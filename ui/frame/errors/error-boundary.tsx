import { Component, type ErrorInfo, type ReactNode } from 'react'
import { forgetFailedPages } from '../lazy-page'

type ErrorBoundaryProps = {
  /** Names the part of the page in the log. */
  label: string
  /** A new value clears the failure. */
  resetKey?: string
  onCrash?: () => void
  fallback: (error: Error, retry: () => void) => ReactNode
  children: ReactNode
}

export class ErrorBoundary extends Component<ErrorBoundaryProps, { error: Error | null }> {
  override state = { error: null }

  static getDerivedStateFromError(thrown: unknown) {
    return { error: toError(thrown) }
  }

  override componentDidCatch(thrown: unknown, { componentStack }: ErrorInfo) {
    const error = toError(thrown)
    console.error(
      `[renderer] ${this.props.label} crashed: ${error.stack || error.message}${componentStack ?? ''}`,
    )
    this.props.onCrash?.()
  }

  override componentDidUpdate(previous: ErrorBoundaryProps, before: { error: Error | null }) {
    // A failure that came with the new key is the new page's own.
    if (before.error && previous.resetKey !== this.props.resetKey) this.retry()
  }

  retry = () => {
    forgetFailedPages()
    this.setState({ error: null })
  }

  override render() {
    const { error } = this.state
    return error ? this.props.fallback(error, this.retry) : this.props.children
  }
}

const toError = (thrown: unknown) => (thrown instanceof Error ? thrown : new Error(String(thrown)))
