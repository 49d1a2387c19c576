import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { humanControlHandoff } from "../handoff/human-control-handoff.ts";
import type { ControlMethods, DockedBrowserAgent, ViewMode } from "./contract.ts";

const dockedViewModes = new Set<ViewMode>(["compact", "expanded", "fullscreen", "inline_chat"]);
/** The dock needs a moment to open and to give the page its size. */
const openingTimeMs = 350;

export function makeControlMethods(agent: DockedBrowserAgent): ControlMethods {
  let heldSteps: (() => void)[] = [];

  return {
    setControlMode(mode) {
      if (agent.controlMode === mode) return;
      agent.controlMode = mode;
      const page = agent.currentTitle || agent.currentUrl || "browser";
      if (mode === "user") {
        humanControlHandoff.enterHumanControl(`User took control on ${page}`);
        agent.tabs = agent.tabs.map((tab) => (tab.id === agent.activeTabId ? { ...tab, userProtected: true } : tab));
        agent.agentCursorOverlay = null;
        agent.agentStatusText = "⏸️ Paused — You are in control (Vyra Bot is watching your actions...)";
        agent.logActivity("user_takeover", `User took manual control of browser on ${page} — Agent paused & watching`);
        return;
      }
      humanControlHandoff.completeSettlingImmediately();
      agent.agentStatusText = "🤖 Control returned to Vyra Bot";
      agent.logActivity("agent_resume", `User gave browser control back to Vyra Bot on ${page}`);
      const released = heldSteps;
      heldSteps = [];
      for (const resume of released) resume();
    },

    waitIfUserInControl(signal) {
      if (agent.controlMode === "agent" || signal.aborted) return Promise.resolve();
      return new Promise((resolve) => {
        const resume = () => {
          signal.removeEventListener("abort", giveUp);
          resolve();
        };
        const giveUp = () => {
          heldSteps = heldSteps.filter((held) => held !== resume);
          resolve();
        };
        signal.addEventListener("abort", giveUp, { once: true });
        heldSteps.push(resume);
      });
    },

    setViewMode(mode) {
      if (agent.viewMode === mode) return;
      agent.viewMode = mode;
      if (dockedViewModes.has(mode)) agent.lastDockedViewMode = mode;
      agent.emit();
    },

    async ensureScreenVisible() {
      sendWindowEvent("daravor-open-right-dock", { tab: "screen", preferSplitIfPlatformActive: true });
      if (agent.viewMode !== "closed") return;
      agent.setViewMode(agent.lastDockedViewMode);
      await new Promise((resolve) => setTimeout(resolve, openingTimeMs));
    },
  };
}
