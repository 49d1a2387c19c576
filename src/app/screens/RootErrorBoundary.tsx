/*
 * Catches what a component below throws while React draws it, and puts a recovery page in its
 * place. React first asks for the new state, draws the page from it, and then reports the error
 * for the log. Recovering resets the state, so the children are mounted afresh and lose what they
 * held in their own state; if the cause remains, the page comes straight back. Errors in event
 * handlers or in later promises do not reach a boundary.
 */
import { Component, type ErrorInfo, type ReactNode } from "react";
import { BrandConfig } from "#settings/brand-config.ts";
import { Button } from "#ui/kit/controls/Button.tsx";

interface RootErrorState {
  hasError: boolean;
  message: string;
}

/**
 * Both the first state and the one that "Recover UI" returns to.
 */
const noError: RootErrorState = { hasError: false, message: "" };

/** Shows a way back in place of a studio that can't be drawn. */
export class RootErrorBoundary extends Component<{ children: ReactNode }, RootErrorState> {
  override state = noError;

  static getDerivedStateFromError(error: unknown): RootErrorState {
    // Anything can be thrown. A string, or an Error with an empty message, gets the general text,
    // so the page never shows an empty reason.
    return { hasError: true, message: (error instanceof Error && error.message) || "Unexpected UI render error" };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    console.error("[DaraVor RootErrorBoundary]", error, componentStack);
  }

  override render(): ReactNode {
    if (!this.state.hasError) return this.props.children;
    return (
      <main className="flex h-dvh flex-col items-center justify-center gap-3 p-6 text-center">
        <p className="text-soft">{BrandConfig.appName} · Safe UI Recovery</p>
        <h1 className="text-heading font-semibold tracking-tight text-balance">The interface hit a layout transition error</h1>
        <p role="alert" className="max-h-40 max-w-[70ch] overflow-y-auto wrap-anywhere text-soft">
          {this.state.message}
        </p>
        <div className="mt-2 flex gap-2">
          <Button kind="primary" onClick={() => this.setState(noError)}>
            Recover UI
          </Button>
          <Button onClick={() => location.reload()}>Reload App</Button>
        </div>
      </main>
    );
  }
}
