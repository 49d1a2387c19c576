import { TriangleAlert } from "lucide-react";
import { Component, type ErrorInfo, type ReactNode } from "react";
import { Button } from "../controls/Button.tsx";
import { EmptyState } from "./EmptyState.tsx";

/** Keeps what goes wrong in one pane from taking the window with it. */
export class PaneErrorBoundary extends Component<{ children: ReactNode }, { hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    console.error("[DaraVor Pane]", error, componentStack);
  }

  override render(): ReactNode {
    if (!this.state.hasFailed) return this.props.children;
    return (
      <EmptyState icon={TriangleAlert} action={<Button onClick={() => this.setState({ hasFailed: false })}>Try again</Button>}>
        This can't be shown at the moment. The rest of the studio goes on.
      </EmptyState>
    );
  }
}
