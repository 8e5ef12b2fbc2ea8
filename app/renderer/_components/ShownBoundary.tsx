import { Component, type ReactNode } from "react";

interface ShownBoundaryProps {
  /** Takes away what can't be drawn. */
  onFailure: () => void;
  children: ReactNode;
}

/** Stands around each thing that code puts above the page, so that one that can't be drawn leaves the page as it is. */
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
