/*
 * Joins all groups of methods and their shared fields into one agent object, and ties that object
 * to the rest of the app. `createDockedBrowserAgent` makes an independent agent, which is how
 * tests get a fresh one. The window's own agent is made as soon as this module is imported, but it
 * follows nothing until `startBrowserAgent` runs. That function first loads what is stored, then
 * subscribes to changes, and returns one function that ends all those subscriptions.
 */
import { handOverReceipts } from "#platform/audit/audit-receipts.ts";
import { onBroadcast } from "#platform/windows/broadcast.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { followActiveCompany } from "../accounts/company-tabs.ts";
import { makeIdentityMethods } from "../accounts/identity-methods.ts";
import { makeTabAccountMethods } from "../accounts/tab-accounts/tab-account-methods.ts";
import { makeActionMethods } from "../actions/action-methods.ts";
import { followSignIns } from "../actions/guards/known-accounts.ts";
import { makeContextMethods } from "../context/context-methods.ts";
import { onDeadRoutesChange } from "../navigation-guards/dead-route-store.ts";
import { makeDeadRouteMethods } from "../navigation-guards/dead-routes.ts";
import { makeDeepAddressMethods } from "../navigation-guards/deep-address.ts";
import { makeNotFoundRecovery } from "../navigation-guards/not-found-recovery.ts";
import { speculativelyPrefetchNextRoutes } from "../navigation-guards/route-prefetch.ts";
import { isWorkPortalUrl } from "../navigation-guards/work-portal.ts";
import { startHandoffWatch } from "../handoff/handoff-watch.ts";
import { makeInputMethods } from "../page/input-methods.ts";
import { makeNavigationMethods } from "../page/navigation-methods.ts";
import { makeScriptMethods } from "../page/script-methods.ts";
import { makeRealChromeMethods } from "../real-chrome/real-chrome-methods.ts";
import { makeSessionMemoryMethods } from "../session-memory/session-memory-methods.ts";
import { makeSignInMethods } from "../sign-in/sign-in-methods.ts";
import { makeHeadlessMethods } from "../snapshot/headless-methods.ts";
import { makeSnapshotMethods } from "../snapshot/snapshot-methods.ts";
import { startTabs } from "../tabs/start-tabs.ts";
import { makeTabMethods } from "../tabs/tab-methods.ts";
import { followVault, makeVaultMethods } from "../vault/vault-methods.ts";
import { makeVisionMethods } from "../vision/vision-methods.ts";
import { followActivityLog } from "./activity-log.ts";
import { followMemories } from "./agent-memories.ts";
import { createAgentFields } from "./agent-fields.ts";
import { makeAutonomyMethods } from "./autonomy-methods.ts";
import type { AgentFields, DockedBrowserAgent, WritableAgent } from "./contract.ts";
import { makeControlMethods } from "./control-methods.ts";
import { makeStateMethods } from "./state-methods.ts";

export function createDockedBrowserAgent(): WritableAgent {
  // The cast runs ahead of the facts: at this point the object has fields but no methods. A
  // `make…Methods` function may therefore keep the agent for later, but calling another group's
  // method while it is being made would fail.
  const agent = createAgentFields() as WritableAgent;
  // The type lists everything in the contract that isn't a field, so a group left out here fails
  // the type check. If two groups had a method of the same name, the later spread would win
  // silently.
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
    ...makeDeadRouteMethods(agent),
    ...makeDeepAddressMethods(agent),
    ...makeNotFoundRecovery(agent),
    isWorkPortalUrl,
    speculativelyPrefetchNextRoutes,
    ...makeIdentityMethods(agent),
    ...makeTabAccountMethods(agent),
    ...makeAutonomyMethods(agent),
    ...makeHeadlessMethods(agent),
    ...makeVisionMethods(agent),
    ...makeVaultMethods(agent),
    ...makeSignInMethods(agent),
    ...makeRealChromeMethods(agent),
    ...makeSessionMemoryMethods(agent),
  };
  // The methods are added to the very object that each group already holds. A new object would
  // leave the groups with one that has no methods, and with fields apart from those that callers
  // see.
  return Object.assign(agent, methods);
}

/** The one agent of this window. */
export const dockedBrowserAgent: DockedBrowserAgent = createDockedBrowserAgent();

/** Opens the tabs of the last time, and follows settings, projects and other windows. Gives back what ends that. */
export function startBrowserAgent(): () => void {
  const agent = dockedBrowserAgent;
  // The current settings, dead pages and watched videos are taken over before `startTabs` runs, so
  // the tabs start with the gear and the known dead addresses in place.
  agent.applySettings(currentSettings.getState());
  agent.loadPersistedKnown404RoutesSync();
  agent.loadPersistedWatchedVideos();
  // Not awaited: the start goes on while the receipts are handed over.
  void handOverReceipts();
  // Each entry starts following something and gives back the function that ends it. Methods such
  // as `agent.applySettings` are passed bare, so they must work through the agent they were made
  // with and not through `this`.
  const stops = [
    currentSettings.subscribe(agent.applySettings),
    followActivityLog(agent),
    onDeadRoutesChange(agent.loadPersistedKnown404RoutesSync),
    onBroadcast("daravor_dead_routes", ({ rawUrl, ...found }) => agent.recordDead404RouteEverywhere(rawUrl, { ...found, skipShell: true })),
    followVault(agent),
    followSignIns(),
    followMemories(agent),
    startTabs(agent),
    followActiveCompany(agent),
    startHandoffWatch(agent),
  ];
  // Runs the stops in the order in which they were started. The agent itself stays, with its
  // fields as they are.
  return () => stops.forEach((stop) => stop());
}
