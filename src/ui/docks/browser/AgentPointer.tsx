/*
 * Draws a dot over the page at the agent's cursor, in another tone while an approval is pending.
 * It shows only in the tab that the cursor belongs to, and goes when the page changes its size.
 */
import { useEffect, useState } from "react";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";

/** Where the agent clicks and types in a tab's page, or asks whether it may. */
export function AgentPointer({ tabId, page }: { tabId: string; page: DockedWebviewElement }) {
  const cursor = useBrowserAgent(({ agentCursorOverlay }) => (agentCursorOverlay?.tabId === tabId ? agentCursorOverlay : null));
  const isAsking = useBrowserAgent(({ pendingApproval }) => pendingApproval !== null);
  // Holds the cursor object itself, so the next one differs from it and is shown without a reset.
  const [outdated, setOutdated] = useState<typeof cursor>(null);

  useEffect(() => {
    // The size when this cursor came. An observer also reports once when it begins to watch, and
    // without the comparison that would hide the dot.
    const { clientWidth, clientHeight } = page;
    // In a page of another size, something else stands there.
    const watch = new ResizeObserver(() => {
      if (page.clientWidth !== clientWidth || page.clientHeight !== clientHeight) setOutdated(cursor);
    });
    watch.observe(page);
    return () => watch.disconnect();
  }, [cursor, page]);

  if (!cursor || cursor === outdated) return null;
  // The cursor counts in the page's own pixels: at a scale of 0.5, an x of 200 is drawn at 100.
  const { scale } = page.fittedPage;
  return (
    <div
      aria-hidden
      data-tone={isAsking ? "waiting" : "done"}
      className="pointer-events-none absolute top-0 left-0 -mt-2.5 -ml-2.5 size-5 rounded-full border-2 border-tone bg-tone/30 transition-transform"
      style={{ transform: `translate(${cursor.x * scale}px, ${cursor.y * scale}px)` }}
    />
  );
}
