import { Hand, Undo2 } from "lucide-react";
import type { AgentStateSnapshot } from "#agent/browser/core/contract.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { classes } from "../../kit/classes.ts";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { StatusLine } from "../../kit/layout/StatusLine.tsx";

/** Who has the browser. It always takes the same room: a page that changes its size under a click is missed. */
export function ControlStrip() {
  const { isOwners, isAgentActing, sign } = useBrowserAgent((state) => ({
    isOwners: state.controlMode === "user", isAgentActing: state.isAgentActing, sign: signOf(state),
  }));

  return (
    <div
      data-tone={isOwners ? "waiting" : "running"}
      className={classes(
        "flex h-10 shrink-0 items-center gap-2 border-t border-line pr-1.5 pl-3",
        (isOwners || isAgentActing) && "border-tone/30 bg-tone/8",
      )}
    >
      <div className="min-w-0 flex-1">
        <StatusLine tone={isOwners ? "waiting" : isAgentActing ? "running" : "neutral"}>{sign}</StatusLine>
      </div>
      {isOwners ? (
        <Button size="small" kind="primary" icon={Undo2} onClick={() => dockedBrowserAgent.setControlMode("agent")}>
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

function signOf({ controlMode, pendingApproval, isAgentActing, agentStatusText }: AgentStateSnapshot): string {
  if (controlMode === "user") return "You have the browser. The agent waits.";
  if (pendingApproval) return "The agent waits for your approval.";
  return isAgentActing ? agentStatusText || "The agent uses the browser." : "The agent does not use the browser now.";
}
