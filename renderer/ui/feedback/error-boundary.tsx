import { Component, type ReactNode } from 'react'

interface ErrorBoundaryProps {
  fallback: ReactNode
  /** A new value renders the children again after an error, without remounting healthy ones. */
  resetKey?: unknown
  children: ReactNode
}

interface ErrorBoundaryState {
  hasError: boolean
  resetKey: unknown
}

/** Shows the fallback when rendering the children throws. React logs the error itself. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, ErrorBoundaryState> {
  override state: ErrorBoundaryState = { hasError: false, resetKey: this.props.resetKey }

  static getDerivedStateFromError() {
    return { hasError: true }
  }

  static getDerivedStateFromProps({ resetKey }: ErrorBoundaryProps, state: ErrorBoundaryState) {
    return resetKey === state.resetKey ? null : { hasError: false, resetKey }
  }

  override render() {
    return this.state.hasError ? this.props.fallback : this.props.children
  }
}
