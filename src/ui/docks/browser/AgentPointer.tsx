import { useEffect, useRef, useState } from "react";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";

/** Where the agent clicks and types in a tab's page, or asks whether it may. */
export function AgentPointer({ tabId }: { tabId: string }) {
  const cursor = useBrowserAgent(({ agentCursorOverlay }) => (agentCursorOverlay?.tabId === tabId ? agentCursorOverlay : null));
  const isAsking = useBrowserAgent(({ pendingApproval }) => pendingApproval !== null);
  const pointer = useRef<HTMLDivElement>(null);
  const [outdated, setOutdated] = useState<typeof cursor>(null);

  useEffect(() => {
    const page = pointer.current?.parentElement;
    if (!page) return;
    const { clientWidth, clientHeight } = page;
    // In a page of another size, something else stands there.
    const watch = new ResizeObserver(() => {
      if (page.clientWidth !== clientWidth || page.clientHeight !== clientHeight) setOutdated(cursor);
    });
    watch.observe(page);
    return () => watch.disconnect();
  }, [cursor]);

  if (!cursor || cursor === outdated) return null;
  return (
    <div
      ref={pointer}
      aria-hidden
      data-tone={isAsking ? "waiting" : "done"}
      className="pointer-events-none absolute top-0 left-0 -mt-2.5 -ml-2.5 size-5 rounded-full border-2 border-tone bg-tone/30 transition-transform"
      style={{ transform: `translate(${cursor.x}px, ${cursor.y}px)` }}
    />
  );
}
