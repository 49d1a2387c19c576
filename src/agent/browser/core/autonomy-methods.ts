/*
 * Decides how freely the agent may act. The chosen gear is one value for the whole agent, but full
 * auto counts only where a lease exists for the chat and its company; elsewhere the settings' gear
 * holds. Choosing full auto grants a lease, writes a receipt, shifts the gear and starts a timer
 * that falls back to the settings once no lease is left. The same methods store notes under the
 * right company and gather what the regulated-data policy is judged by.
 */
import { evaluateRegulatedDataPolicy } from "#common/guards/data-safety/regulated-data-policy.ts";
import { companyIdentityOf } from "#common/projects/company-identity.ts";
import {
  grantFullAutoLease, nextLeaseEnd, readFullAutoLease, revokeAllFullAutoLeases, revokeFullAutoLease, type FullAutoLease,
} from "#conversation/limits/full-auto-lease.ts";
import { getTaskAtWork } from "#conversation/limits/task-facts.ts";
import { findSession, getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { addAuditReceipt } from "#platform/audit/audit-receipts.ts";
import { projectOfChat } from "#projects/chats/project-of-chat.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { isProjectOpen } from "../accounts/active-workspace.ts";
import { tabsOfActiveCompany } from "../accounts/company-tabs.ts";
import { storeMemory } from "./agent-memories.ts";
import type { AutonomyFields, AutonomyMethods } from "./autonomy-contract.ts";
import type { CoreFields, WritableAgent } from "./contract.ts";
import { suggestFreeSites } from "./free-sites.ts";
import { sameInputs } from "./same-inputs.ts";

export function createAutonomyFields(): AutonomyFields {
  return { autonomyGear: "autonomous_standard", browserLaunchMode: "always_full", memories: [], userObservationLog: [] };
}

export function makeAutonomyMethods(agent: WritableAgent<CoreFields>): AutonomyMethods {
  // One timer for all leases. Each choice of a gear clears it, or an earlier timer could still
  // shift the gear after the owner has chosen another.
  let expiry: ReturnType<typeof setTimeout> | undefined;
  const evaluate = sameInputs(evaluateOpenPages);
  const companyId = () => agent.getWorkspacePartitionForActiveCompany().companyEntityId;
  /** The owner may set the chat on screen free while a task of another company runs. */
  const companyOfChat = (sessionId: string) => {
    // For the chat whose task is at work, the lookup is skipped and the active company holds; so
    // it does for a chat that is unknown or has no project.
    const chat = getTaskAtWork()?.sessionId === sessionId ? undefined : findSession(sessionId);
    const project = chat && projectOfChat(chat, projectHub.getState().projects);
    return project ? companyIdentityOf(project).companyEntityId : companyId();
  };
  const isManualRegulatedModeEnabled = () => currentSettings.getState().regulatedCompanies?.includes(companyId()) ?? false;

  return {
    setAutonomyGear(gear, { allowedOrigins = [], ttlMs } = {}) {
      clearTimeout(expiry);
      if (gear !== "full_auto_secure") {
        // Leaving full auto ends the leases of all chats, not only of the one on screen.
        revokeAllFullAutoLeases();
        shift(gear);
        return null;
      }
      // An empty list counts like none given: the sites are then suggested from the agent's state.
      const origins = allowedOrigins.length > 0 ? allowedOrigins : suggestFreeSites(agent);
      const sessionId = getCurrentChatSessionId();
      const lease = grantFullAutoLease({ sessionId, companyEntityId: companyOfChat(sessionId), allowedOrigins: origins, ...(ttlMs && { ttlMs }) });
      agent.recordAuditChainReceipt(receiptOf(lease));
      shift(gear);
      // Has to follow the shift: if no lease is found, it sets the settings' gear, which a later
      // shift would overwrite with full auto.
      awaitExpiry();
      return lease;
    },

    getEffectiveAutonomyGear(sessionId) {
      // True in the other gears too, which need no lease. With full auto chosen, "guarded" in the
      // settings and no lease for this chat, the answer is "guarded".
      const isLeased = agent.autonomyGear !== "full_auto_secure" || agent.getActiveFullAutoLease(sessionId) !== null;
      return isLeased ? agent.autonomyGear : currentSettings.getState().autonomyGear;
    },

    getActiveFullAutoLease(sessionId = getCurrentChatSessionId()) {
      if (agent.autonomyGear !== "full_auto_secure") return null;
      const companyEntityId = companyOfChat(sessionId);
      const lease = readFullAutoLease({ sessionId, companyEntityId });
      // Granted before the first chat was there, it goes along with that chat's first prompt.
      const early = lease ?? readFullAutoLease({ sessionId: "", companyEntityId });
      // Ends here with the chat's own lease, with null if there is neither, and also when the
      // chat's id is itself "", where both reads find the same lease.
      if (!early || early === lease) return lease;
      revokeFullAutoLease("", companyEntityId);
      // Only the time left goes along, so the end stays where it was: after 10 of 30 minutes the
      // chat gets 20. A mere question for the lease can thus change what is stored.
      return grantFullAutoLease({ ...early, sessionId, ttlMs: early.expiresAt - Date.now() });
    },

    isSafeModeInForce(sessionId) {
      const task = getTaskAtWork();
      const isWantedForTask = task?.asksFirst === true && task.sessionId === sessionId;
      // One reason is enough. The last one is needed beside `safeMode`, which is false in full
      // auto: without a lease for this chat, the settings may still say "guarded".
      return isWantedForTask || agent.safeMode || agent.getEffectiveAutonomyGear(sessionId) === "guarded";
    },

    saveMemory(memory, { isPersonal = false } = {}) {
      // What he has noted outside of any project is his own as well.
      const isOfCompany = isProjectOpen(agent) && !isPersonal;
      // Empty names mark a note that belongs to no company, though `storeMemory` prefers a company
      // named in the note itself.
      agent.memories = storeMemory(memory, isOfCompany ? agent.getActiveProjectIdentityLock() : { companyEntityId: "", companyName: "" });
      agent.emit();
      return agent.memories;
    },

    recordAuditChainReceipt: (receipt) => addAuditReceipt(receipt, companyId()),

    evaluateCurrentRegulatedState({ filePaths = [], rawPromptText = "", contextContentText = "" } = {}) {
      // What another company has open is no part of this one's work.
      const addresses = [agent.currentUrl, ...tabsOfActiveCompany(agent).map(({ url }) => url)].filter(Boolean);
      const explicitWorkspaceFlag = isManualRegulatedModeEnabled();
      // Without files or texts, only the flag and the addresses count. They are passed one by one,
      // as the array is a new one at each call.
      if (filePaths.length === 0 && !rawPromptText && !contextContentText) return evaluate(explicitWorkspaceFlag, ...addresses);
      return evaluateRegulatedDataPolicy({
        explicitWorkspaceFlag,
        currentUrl: agent.currentUrl,
        openTabUrls: addresses,
        contextFilePaths: filePaths,
        promptText: rawPromptText,
        attachedDataSample: contextContentText,
      });
    },
  };

  /** Another chat may have a longer one. */
  function awaitExpiry(): void {
    const end = nextLeaseEnd();
    if (end === null) return shift(currentSettings.getState().autonomyGear);
    // Wakes one millisecond after the earliest end, tells the listeners, since the gear in force
    // may differ now, and looks for the next lease. The chosen gear itself changes only when none
    // is left.
    expiry = setTimeout(() => {
      agent.emit();
      awaitExpiry();
    }, end - Date.now() + 1);
  }

  // `safeMode` follows each shift, so a value set by other means lasts only until the next one.
  function shift(gear: AutonomyFields["autonomyGear"]): void {
    agent.autonomyGear = gear;
    agent.safeMode = gear === "guarded";
    agent.emit();
  }
}

function evaluateOpenPages(explicitWorkspaceFlag: boolean, ...openTabUrls: string[]) {
  return evaluateRegulatedDataPolicy({ explicitWorkspaceFlag, openTabUrls });
}

/**
 * Minutes are rounded: 600,000 ms reads "10m", 90,000 ms "2m". Without origins the target is
 * "(no-domain)", while the summary shows empty brackets.
 */
function receiptOf({ ttlMs, allowedOrigins }: FullAutoLease) {
  const origins = allowedOrigins.join(", ");
  return {
    category: "human_approval",
    action: "grant_full_auto_secure_lease",
    target: origins || "(no-domain)",
    outcome: "approved",
    actor: "human_approved",
    metadataSummary: `Full-Auto Secure granted for ${Math.round(ttlMs / 60_000)}m on [${origins}]`,
  };
}
