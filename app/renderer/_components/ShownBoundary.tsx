import { Component, type ReactNode } from "react";

interface ShownBoundaryProps {
  /** Removes the item that failed to render. */
  onFailure: () => void;
  children: ReactNode;
}

/** Wraps each toast and modal, so that one that fails to render doesn't take down the page. */
export class ShownBoundary extends Component<ShownBoundaryProps, { hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError(): { hasFailed: boolean } {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown): void {
    reportError(error);
    this.props.onFailure();
  }

  override render(): ReactNode {
    return this.state.hasFailed ? null : this.props.children;
  }
}
