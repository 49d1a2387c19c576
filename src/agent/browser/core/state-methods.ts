/*
 * Publishes the agent's state to its listeners and takes in settings, logged activity and the
 * project path. Writers change the agent's fields first and then call `emit`, which takes a fresh
 * snapshot and puts it into the one observable behind `getState` and `subscribe`. A field that is
 * changed without `emit` stays unseen there until the next one.
 */
import { createId } from "#common/ids.ts";
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { observable } from "#platform/state/observable.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { activityLog, addLogEntry } from "./activity-log.ts";
import type { CoreFields, StateMethods, WritableAgent } from "./contract.ts";
import { makeSnapshot } from "./state-snapshot.ts";

export function makeStateMethods(agent: WritableAgent<CoreFields>): StateMethods {
  const snapshot = makeSnapshot(agent);
  let shown: ReturnType<typeof observable<ReturnType<typeof snapshot>>> | undefined;
  // Made with the first use, when the agent has all its methods.
  const state = () => (shown ??= observable(snapshot()));
  // The gear that the settings gave last, not the one in force. Undefined before the first call,
  // so that one passes its gear on to the agent.
  let settingsGear: AppSettings["autonomyGear"] | undefined;

  return {
    getState: () => state().getState(),
    subscribe: (listener) => state().subscribe(listener),
    emit: () => state().update(snapshot()),

    applySettings({ autonomyGear, browserLaunchMode }) {
      agent.browserLaunchMode = browserLaunchMode;
      // Another setting that changes must not end a lease.
      if (settingsGear !== autonomyGear) agent.setAutonomyGear(autonomyGear);
      settingsGear = autonomyGear;
      // What counts as regulated data is set there too.
      agent.emit();
    },

    // What goes to the log is scrubbed, but `learnFromActivity` gets the address as it came in.
    // The default address is read at each call, so a step that navigates must pass its own if it
    // means the page before.
    logActivity(actionType, summary, { url = agent.currentUrl, details, status = "completed", isPictured = true } = {}) {
      // The log is stored in the clear.
      const clean = (text: string) => scrubSensitiveText(text).scrubbedText;
      const entry = { id: createId("act", 4), timestamp: Date.now(), actionType, summary: clean(summary), url: clean(url), status };
      const { companyEntityId } = agent.getWorkspacePartitionForActiveCompany();
      addLogEntry({ ...entry, companyEntityId, ...(details && { details: clean(details) }) });
      agent.activityLog = activityLog.getState();
      agent.emit();
      agent.learnFromActivity({ ...entry, url });
      if (isPictured) agent.keepStepFrame(entry);
    },

    setActiveProjectPath(path) {
      agent.activeProjectPath = path;
      agent.emit();
    },
  };
}
