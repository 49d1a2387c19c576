/*
 * Decides who drives the browser, the owner or the agent, and in which view it is shown. While the
 * owner is in control, steps that call `waitIfUserInControl` are kept in a list that belongs to
 * this agent, and `setControlMode("agent")` lets them all go on. A step whose signal ends leaves
 * the list by itself. View changes go through `setViewMode`, which saves and restores the docked
 * state around real Chrome, and `ensureScreenVisible` uses it to open a closed dock.
 */
import { pause } from "#common/pause.ts";
import { getTaskAtWork } from "#conversation/limits/task-facts.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { humanControlHandoff } from "../handoff/human-control-handoff.ts";
import type { ControlMethods, CoreFields, ViewMode, WritableAgent } from "./contract.ts";

/**
 * Only these modes are remembered as the last docked one, so going back never leads to "closed",
 * "popout" or "chrome" by way of `setViewMode`.
 */
const dockedViewModes = new Set<ViewMode>(["compact", "expanded", "fullscreen", "inline_chat"]);
/** The dock needs a moment to open and to give the page its size. */
const openingTimeMs = 350;

export function makeControlMethods(agent: WritableAgent<CoreFields>): ControlMethods {
  let heldSteps: (() => void)[] = [];

  // The list is always replaced, never changed in place, and `isStepHeld` follows its length.
  // Setting `heldSteps` anywhere else would let the two drift apart.
  function hold(steps: (() => void)[]): void {
    heldSteps = steps;
    agent.isStepHeld = steps.length > 0;
    agent.emit();
  }

  return {
    setControlMode(mode) {
      // Without this, a second click would log the takeover again and protect whichever tab is
      // active by then.
      if (agent.controlMode === mode) return;
      agent.controlMode = mode;
      const page = agent.currentTitle || agent.currentUrl || "browser";
      const observe = (what: string) => {
        agent.userObservationLog = [...agent.userObservationLog, `${what} on ${agent.currentTitle} (${agent.currentUrl})`];
      };
      if (mode === "user") {
        humanControlHandoff.enterHumanControl(`User took control on ${page}`);
        // Behind real Chrome, the docked tab isn't what he takes.
        if (agent.viewMode !== "chrome") agent.markTabUserProtected(agent.activeTabId, true);
        agent.agentCursorOverlay = null;
        agent.agentStatusText = "⏸️ Paused — You are in control (Vyra Bot is watching your actions...)";
        observe('User clicked "Take Control"');
        agent.logActivity("user_takeover", `User took manual control of browser on ${page} — Agent paused & watching`);
        return;
      }
      agent.handedBackAt = performance.now();
      humanControlHandoff.completeSettlingImmediately();
      agent.forgetDeadRoutesOfSite(agent.currentUrl);
      agent.agentStatusText = "🤖 Control returned to Vyra Bot";
      observe("User returned control to Vyra Bot");
      agent.logActivity("agent_resume", `User gave browser control back to Vyra Bot on ${page}`);
      // Kept before `hold([])` empties the list. The mode is "agent" already, so a released step
      // that asks again isn't held a second time.
      const released = heldSteps;
      hold([]);
      for (const resume of released) resume();
    },

    // Defaults stand in only for undefined, so a `cursor` of null does clear the pointer.
    showWork({ isActing = agent.isAgentActing, status = agent.agentStatusText, cursor = agent.agentCursorOverlay }) {
      agent.isAgentActing = isActing;
      agent.agentStatusText = status;
      agent.agentCursorOverlay = cursor;
      agent.emit();
    },

    waitIfUserInControl(signal) {
      // A signal that has already ended sends no further "abort" event, so a step waiting on it
      // would stay held until the owner gives control back.
      if (agent.controlMode === "agent" || signal.aborted) return Promise.resolve();
      return new Promise((resolve) => {
        const resume = () => {
          signal.removeEventListener("abort", giveUp);
          resolve();
        };
        // Takes out only this step; with two held, one stays and `isStepHeld` remains true. The
        // promise resolves rather than rejects, so the caller has to look at its signal before it
        // acts.
        const giveUp = () => {
          hold(heldSteps.filter((held) => held !== resume));
          resolve();
        };
        signal.addEventListener("abort", giveUp, { once: true });
        hold([...heldSteps, resume]);
      });
    },

    async setViewMode(mode, { targetUrl, accountEmail } = {}) {
      // Comes before the check for the same mode, because a new address has to open also when real
      // Chrome is already in view.
      if (mode === "chrome" && targetUrl) return agent.openRealChromeTab(targetUrl, accountEmail);
      if (agent.viewMode === mode) return true;
      // Both calls run before `viewMode` changes: the docked state is captured on the way into
      // Chrome and put back on the way out.
      if (mode === "chrome") agent.captureDockedTabSnapshotBeforeChrome();
      if (agent.viewMode === "chrome") agent.restorePreservedDockedStateAfterChromeExit();
      agent.viewMode = mode;
      if (dockedViewModes.has(mode)) agent.lastDockedViewMode = mode;
      agent.emit();
      return true;
    },

    restoreDockedViewMode: () => void agent.setViewMode(agent.lastDockedViewMode),

    async ensureScreenVisible({ isUrgent = false } = {}) {
      // The page in front is real Chrome's, which the dock would cover.
      if (agent.viewMode === "chrome") return;
      // Pages open in a dock that has been open once, whatever it shows.
      if (getTaskAtWork()?.isForOtherDevice && (agent.viewMode !== "closed" || agent.tabWebviews.size > 0)) return;
      // What the owner has made of the dock since the task's first step is his choice.
      if (agent.taskTabs.hasShownScreen && !isUrgent) return;
      // True only while a chat is busy. Outside a task it stays false, so a later call may turn to
      // the screen again.
      agent.taskTabs.hasShownScreen = chatStore.getState().busySessionId !== null;
      // The dock opens narrow by itself.
      const { viewMode, lastDockedViewMode } = agent;
      sendWindowEvent("daravor-open-right-dock", { tab: "screen", preferSplitIfPlatformActive: true });
      // The event above goes out for an open dock too, to turn it to the screen. Only a closed one
      // needs the view change and the wait.
      if (viewMode !== "closed") return;
      void agent.setViewMode(lastDockedViewMode);
      await pause(openingTimeMs);
    },
  };
}
