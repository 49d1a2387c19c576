/*
 * Puts the dock's content and the strip for its width or height into one aside, as the pane
 * arrangement says. While the dock covers the chat, the back action, Escape and the overlay
 * context all get the same function to uncover it. The focus is moved on when a change leaves it
 * in an inert part.
 */
import { useEffect, useLayoutEffect, useRef, type ReactNode } from "react";
import { classes } from "../kit/classes.ts";
import { useBackCloses } from "../kit/hooks/use-back-closes.ts";
import { isTextField } from "../kit/is-text-field.ts";
import { PaneStrip } from "../kit/layout/PaneStrip.tsx";
import { SurroundingOverlayContext } from "../kit/overlays/overlay-layer.ts";
import type { PaneArrangement } from "./arrange-panes.ts";
import { frameLayout } from "./frame-layout.ts";

interface DockPaneProps {
  panes: PaneArrangement;
  children: ReactNode;
}

/**
 * The strip comes before the content in the document, so the direction puts it on the edge towards
 * the chat: on the left of a dock at the right, on the right of one at the left, and below one
 * above the messages.
 */
const directions = { right: "flex-row", left: "flex-row-reverse", above: "flex-col-reverse", over: "flex-row" };

/** The dock and the strip that sizes it. Its content keeps its place in the document in every mode. */
export function DockPane({ panes, children }: DockPaneProps) {
  const { isDockOpen, hasRoomWithChat, dockSide, isDockBesideChat, dockWidth, dockHeight } = panes;
  const content = useRef<HTMLDivElement>(null);
  const coversChat = isDockOpen && dockSide === "over";
  // Where both fit, the dock goes back beside or above the chat; where they don't, only closing it
  // shows the chat.
  const uncoverChat = hasRoomWithChat ? frameLayout.openDock : frameLayout.closeDock;
  useBackCloses(coversChat, uncoverChat);

  // Runs once the new inert attributes are in the document and before the browser paints.
  useLayoutEffect(() => {
    // The focus stands on what is closed or covered now.
    if (!document.activeElement?.closest("[inert]")) return;
    // The content can take the focus because of its tabIndex of -1. After closing, it goes to the
    // button that names this dock in aria-controls, if there is one.
    const next = isDockOpen ? content.current : document.querySelector<HTMLElement>('[aria-controls="dock"]');
    next?.focus();
  }, [isDockOpen, coversChat]);

  useEffect(() => {
    if (!coversChat) return;
    // Escape stays with a text field, and with whatever has already handled it by preventDefault.
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key === "Escape" && !event.defaultPrevented && !isTextField(event.target)) uncoverChat();
    };
    addEventListener("keydown", onKeyDown);
    return () => removeEventListener("keydown", onKeyDown);
  }, [coversChat, uncoverChat]);

  // A closed dock is made inert rather than removed, so its content goes on living.
  return (
    <aside
      id="dock"
      aria-label="Dock"
      inert={!isDockOpen}
      className={classes("frame-dock flex min-h-0 min-w-0", directions[dockSide])}
    >
      {isDockBesideChat && (
        <PaneStrip
          label="Width of the dock"
          grows={dockSide === "left" ? "right" : "left"}
          {...dockWidth}
          onResize={frameLayout.setDockWidth}
        />
      )}
      {dockSide === "above" && (
        <PaneStrip label="Height of the dock" grows="down" {...dockHeight} onResize={frameLayout.setInlineDockHeight} />
      )}
      <div key="content" ref={content} tabIndex={-1} className="flex min-h-0 min-w-0 flex-1 flex-col bg-pane outline-none">
        <SurroundingOverlayContext value={{ layer: "z-menu", close: coversChat ? uncoverChat : undefined }}>
          {children}
        </SurroundingOverlayContext>
      </div>
    </aside>
  );
}
