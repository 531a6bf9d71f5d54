import { Component, type ReactNode } from 'react'

interface PreviewBoundaryProps {
  fail: () => void
  children: ReactNode
}

/** A file that breaks its viewer is one that can't be shown, and no harm to the page. */
export class PreviewBoundary extends Component<PreviewBoundaryProps, { isBroken: boolean }> {
  override state = { isBroken: false }

  static getDerivedStateFromError = () => ({ isBroken: true })

  override componentDidCatch(): void {
    this.props.fail()
  }

  override render(): ReactNode {
    return this.state.isBroken ? null : this.props.children
  }
}
