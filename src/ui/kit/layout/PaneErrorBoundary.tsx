/*
 * Catches what the children throw while React draws them, and shows a note with the message in
 * their place. The error first becomes state, which brings up the note, and is then logged. A
 * button clears that state, and the children are tried again; if they throw once more, the same
 * path starts over. A pane that draws in 3D gets a second button, which turns on safe mode before
 * it tries again.
 */
import { TriangleAlert } from "lucide-react";
import { Component, Fragment, type ErrorInfo, type ReactNode } from "react";
import { setWebGlSafeMode } from "#platform/web-gl.ts";
import { Button } from "../controls/Button.tsx";

interface PaneErrorBoundaryProps {
  paneName: string;
  /** It draws in 3D, which may be what fails. */
  isWebGlSurface?: boolean;
  children: ReactNode;
}

interface PaneErrorBoundaryState {
  hasError: boolean;
  errorMessage: string;
  /** The pane is built anew, with nothing left of what made it fail. */
  resetCount: number;
}

/** Keeps what goes wrong in one pane from taking the window with it. */
export class PaneErrorBoundary extends Component<PaneErrorBoundaryProps, PaneErrorBoundaryState> {
  override state: PaneErrorBoundaryState = { hasError: false, errorMessage: "", resetCount: 0 };

  /**
   * React calls this while drawing, so it only gives back state; `resetCount` is left out and
   * keeps its value. A thrown string, or an Error with an empty message, gets the fixed text.
   */
  static getDerivedStateFromError(error: unknown): Partial<PaneErrorBoundaryState> {
    return { hasError: true, errorMessage: (error instanceof Error && error.message) || "Unexpected rendering error" };
  }

  /**
   * Comes after the note is in place. The component stack goes to the console only. Errors from
   * event handlers and timers don't reach a boundary.
   */
  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    console.error(`[Quendrel PaneErrorBoundary:${this.props.paneName}]`, error, componentStack);
  }

  /**
   * An arrow function in a field, so that `this` holds when a button calls it.
   */
  readonly handleReset = () => {
    this.setState(({ resetCount }) => ({ hasError: false, errorMessage: "", resetCount: resetCount + 1 }));
  };

  readonly handleSafeMode = () => {
    // Before the reset, so that the children find the mode already on when they are built.
    setWebGlSafeMode(true);
    this.handleReset();
  };

  override render(): ReactNode {
    const { paneName, isWebGlSurface, children } = this.props;
    const { hasError, errorMessage, resetCount } = this.state;
    // The note took the children out of the tree, so they come back with fresh state; the raised
    // count also gives their fragment another key, such as 1 after 0.
    if (!hasError) return <Fragment key={resetCount}>{children}</Fragment>;
    return (
      <div className="m-auto flex max-h-full max-w-80 flex-col items-center gap-3 overflow-auto p-4 text-center text-balance text-soft">
        <TriangleAlert aria-hidden strokeWidth={1.25} className="size-6 shrink-0 text-faint" />
        <p className="font-medium text-strong">{paneName} · Isolated Recovery</p>
        <p>This pane paused cleanly after a runtime fault. Your chats, staged edits, and other panes remain untouched and auto-saved.</p>
        <p className="max-h-24 w-full shrink-0 overflow-auto font-mono text-code wrap-anywhere">{errorMessage}</p>
        <div className="flex flex-wrap justify-center gap-2">
          <Button onClick={this.handleReset}>Reset Canvas</Button>
          {isWebGlSurface && <Button onClick={this.handleSafeMode}>Safe Mode — Disable WebGL</Button>}
        </div>
      </div>
    );
  }
}
