import { currentSettings } from "#settings/settings-store.ts";
import { makeIdentityMethods } from "../accounts/identity-methods.ts";
import { makeActionMethods } from "../actions/action-methods.ts";
import { makeContextMethods } from "../context/context-methods.ts";
import { makeInputMethods } from "../page/input-methods.ts";
import { makeNavigationMethods } from "../page/navigation-methods.ts";
import { makeScriptMethods } from "../page/script-methods.ts";
import { makeSnapshotMethods } from "../snapshot/snapshot-methods.ts";
import { makeTabMethods } from "../tabs/tab-methods.ts";
import { activityLog } from "./activity-log.ts";
import { createAgentFields } from "./agent-fields.ts";
import type { AgentFields, DockedBrowserAgent } from "./contract.ts";
import { makeControlMethods } from "./control-methods.ts";
import { makeStateMethods } from "./state-methods.ts";

export function createDockedBrowserAgent(): DockedBrowserAgent {
  const agent = createAgentFields() as DockedBrowserAgent;
  const methods: Omit<DockedBrowserAgent, keyof AgentFields> = {
    ...makeStateMethods(agent),
    ...makeControlMethods(agent),
    ...makeActionMethods(agent),
    ...makeTabMethods(agent),
    ...makeNavigationMethods(agent),
    ...makeScriptMethods(agent),
    ...makeInputMethods(agent),
    ...makeSnapshotMethods(agent),
    ...makeContextMethods(agent),
    ...makeIdentityMethods(agent),
  };
  return Object.assign(agent, methods);
}

/** The one agent of this window. */
export const dockedBrowserAgent = createDockedBrowserAgent();

/** Follows the settings and what other windows log. Gives back what ends that. */
export function startBrowserAgent(): () => void {
  const agent = dockedBrowserAgent;
  const showLog = () => {
    if (agent.activityLog === activityLog.getState()) return;
    agent.activityLog = activityLog.getState();
    agent.emit();
  };
  agent.applySettings(currentSettings.getState());
  showLog();
  const stops = [currentSettings.subscribe(agent.applySettings), activityLog.subscribe(showLog)];
  return () => stops.forEach((stop) => stop());
}
