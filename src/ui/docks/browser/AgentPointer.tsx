import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";

/** Where the agent clicks and types in a tab's page, or asks whether it may. */
export function AgentPointer({ tabId }: { tabId: string }) {
  const cursor = useBrowserAgent(({ agentCursorOverlay }) => agentCursorOverlay);
  const isAsking = useBrowserAgent(({ pendingApproval }) => pendingApproval !== null);
  if (cursor?.tabId !== tabId) return null;
  return (
    <div
      aria-hidden
      data-tone={isAsking ? "waiting" : "done"}
      className="pointer-events-none absolute top-0 left-0 -mt-2.5 -ml-2.5 size-5 rounded-full border-2 border-tone bg-tone/30 transition-transform"
      style={{ transform: `translate(${cursor.x}px, ${cursor.y}px)` }}
    />
  );
}
