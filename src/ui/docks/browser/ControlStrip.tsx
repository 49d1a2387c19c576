/*
 * Tells in one line who has the browser and offers the button that changes it. `describe` turns
 * the agent's state, the chat's turn and the handoff into a tone and a sentence, and the tone also
 * colours the strip. Taking control sets the mode on the agent directly, while handing back goes
 * through humanControlHandoff, which may settle first. When the dock covers the chat, the strip
 * also remembers that a reply waits there.
 */
import { Hand, Undo2 } from "lucide-react";
import { useState, type ReactNode } from "react";
import type { AgentStateSnapshot } from "#agent/browser/core/contract.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { humanControlHandoff } from "#agent/browser/handoff/human-control-handoff.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { useBotAtWork } from "../../frame/use-chat-bot.ts";
import { usePanes } from "../../frame/use-panes.ts";
import { classes } from "../../kit/classes.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { StatusLine } from "../../kit/layout/StatusLine.tsx";
import type { Tone } from "../../kit/tone.ts";

/** Who has the browser. It always takes the same room: a page that changes its size under a click is missed. */
export function ControlStrip({ children }: { children?: ReactNode }) {
  const isChatCovered = usePanes().dockSide === "over";
  const isInTurn = useServiceState(chatStore, ({ busySessionId }) => busySessionId !== null);
  const isOwners = useBrowserAgent(({ controlMode }) => controlMode === "user");
  // The hook stands before `&&` so that it runs in every render. The stage counts only while the
  // owner still has control: once the agent has it, nothing is going back.
  const isGoingBack = useServiceState(humanControlHandoff, ({ stage }) => stage === "SETTLING") && isOwners;
  const worker = useBotAtWork()?.name ?? BrandConfig.assistantName;
  const { tone, sign } = useBrowserAgent((state) => describe(state, { worker, isInTurn, isGoingBack }));
  const [hasUnseenReply, setHasUnseenReply] = useState(false);
  // Set by a turn that runs while the chat is covered, and kept after it ends. Covered and in a
  // turn gives true; the turn ends and it stays true through `hasUnseenReply`; the chat is
  // uncovered and it turns false.
  const staysUnseen = isChatCovered && (isInTurn || hasUnseenReply);
  // Set during the render, so React starts over at once and no stale text is painted. The
  // comparison ends this: with the new value in place, the line above gives the same result again.
  if (staysUnseen !== hasUnseenReply) setHasUnseenReply(staysUnseen);

  return (
    <div
      data-tone={tone}
      className={classes(
        "@container flex h-10 shrink-0 items-center gap-2 border-t border-line pr-1.5 pl-3 pointer-coarse:h-12",
        tone !== "neutral" && "border-tone/30 bg-tone/8",
      )}
    >
      {/* Cut off, it would not say who has the browser. */}
      <div className="min-w-0 flex-1 @max-[30rem]:[&_output]:line-clamp-2 @max-[30rem]:[&_output]:text-label @max-[30rem]:[&_output]:whitespace-normal">
        <StatusLine tone={tone} isSilent={tone === "running"}>{tone === "neutral" && hasUnseenReply ? "Done. The reply is in the chat." : sign}</StatusLine>
      </div>
      {children}
      {isOwners ? (
        <Button size="small" kind="primary" icon={Undo2} disabled={isGoingBack} onClick={() => humanControlHandoff.handBackToAgent()}>
          Hand back
        </Button>
      ) : (
        <Button size="small" icon={Hand} onClick={() => dockedBrowserAgent.setControlMode("user")}>
          Take control
        </Button>
      )}
    </div>
  );
}

/**
 * The first case that fits wins, so the order is the rule. An owner in control, for instance,
 * reads that he has the browser even while an approval is pending.
 */
function describe(
  { controlMode, pendingApproval, isAgentActing, agentStatusText, viewMode }: AgentStateSnapshot,
  { worker, isInTurn, isGoingBack }: { worker: string; isInTurn: boolean; isGoingBack: boolean },
): { tone: Tone; sign: string } {
  // Must come before the next case: going back implies that the owner still has control, so below
  // it this would never be reached.
  if (isGoingBack) return { tone: "running", sign: `${worker} takes over in a moment.` };
  if (controlMode === "user") return { tone: "waiting", sign: `You have the browser. ${worker} waits.` };
  if (pendingApproval) return { tone: "waiting", sign: "Waiting for your approval." };
  if (isAgentActing && viewMode === "chrome") {
    return { tone: "running", sign: agentStatusText ? `In your Chrome: ${agentStatusText}` : `${worker} is using your Chrome.` };
  }
  // An empty status text falls back to the general sentence, as it does for Chrome above.
  if (isAgentActing) return { tone: "running", sign: agentStatusText || `${worker} is using the browser.` };
  // Between two steps the strip must not go dark for a moment.
  if (isInTurn) return { tone: "running", sign: `${worker} is thinking.` };
  // Only this tone lets the strip say that the reply is in the chat instead.
  return { tone: "neutral", sign: `${worker} is idle.` };
}
