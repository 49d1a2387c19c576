import { knownServiceDomains } from "#common/services/named-services.ts";
import { saysNothing } from "#common/text/says-nothing.ts";
import { normalizePhone } from "#connectors/telephony/phone-number.ts";
import { receptionistTelephony } from "#connectors/telephony/receptionist-telephony.ts";
import { changeReceptionist, noReceptionist, receptionists } from "#connectors/telephony/receptionists.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { loadSettings } from "#settings/settings-store.ts";
import type { AgentTab } from "../browser/core/contract.ts";
import type { ExtendedTool } from "./extended-tools.ts";

/** In "(918)", "+1 918" and a whole number there: "918". */
const areaCodeOf = (text: string) => /^(?:\+?1)?([2-9]\d\d)(?:\d{7})?$/.exec(text.replace(/[^\d+]/g, ""))?.[1] ?? "";

export const orderNumber: ExtendedTool = async (action, { getActiveProjectIdentityLock, logActivity, signal }) => {
  const written = actionText(action, "areaCode").trim();
  const areaCode = areaCodeOf(written);
  // It costs money, and one of another place would be of no use.
  if (written && !areaCode && !saysNothing(written)) return { outcome: "failed", text: `⚠️ No number was ordered: "${written}" is no area code. Give its three digits, such as "918".` };
  signal.throwIfAborted();
  const { companyEntityId, companyName } = getActiveProjectIdentityLock();
  const { ok, message, didE164 } = await receptionistTelephony.provisionTelnyxPhoneAndSms(companyEntityId, areaCode);
  if (didE164) changeReceptionist(companyEntityId, { didE164, companyName });
  logActivity(action.tool, message, ok ? undefined : { status: "failed" });
  return { outcome: ok ? "done" : "failed", text: ok ? message : `⚠️ ${message}` };
};

export const routeCalls: ExtendedTool = async (action, { getActiveProjectIdentityLock, logActivity, signal }) => {
  // The greeting is the owner's: he changes it in the settings.
  const { companyEntityId: companyId, companyName } = getActiveProjectIdentityLock();
  const known = receptionists.getState()[companyId] ?? noReceptionist;
  const [number, forwardedFrom] = [actionText(action, "number"), actionText(action, "forwardedFrom")];
  const unclear = [number, forwardedFrom].find((text) => /\d/.test(text) && !normalizePhone(text));
  if (unclear) return { outcome: "failed", text: `⚠️ "${unclear}" is no whole telephone number. Outside North America it needs its country in front, such as +44.` };
  const didE164 = normalizePhone(number) || known.didE164;
  if (!didE164) return { outcome: "failed", text: "⚠️ The company has no receptionist's number yet. The owner enters it in Settings, Business, or lets you order one." };
  const forwardedFromDidE164 = normalizePhone(forwardedFrom) || known.forwardedFromDidE164;
  const { summaryText } = receptionistTelephony.getZeroPortingCallForwardingGuide(didE164, forwardedFromDidE164);
  signal.throwIfAborted();
  const { ok } = await receptionistTelephony.syncCloudReceptionistConfig({
    didE164, companyId, companyName, forwardedFromDidE164, botName: known.botName || undefined, ownerPhoneE164: known.ownerPhoneE164,
  });
  if (ok) changeReceptionist(companyId, { didE164, companyName, forwardedFromDidE164 });
  logActivity(action.tool, ok ? `The receptionist answers ${didE164}` : "The telephone service isn't connected", ok ? undefined : { status: "failed" });
  const state = ok ? "The receptionist answers this number from now on." : "⚠️ The telephone service isn't connected, so nobody answers that number yet.";
  return { outcome: ok ? "done" : "failed", text: `${state} The owner forwards his calls himself:\n${summaryText}` };
};

const mailHost = /(?:^|\.)(?:(?:web|e|g|fast|hot)?mail|outlook|inbox|roundcube|icloud|gmx)\./i;

export const verifyInbox: ExtendedTool = async (action, { agent, execScriptInPage, navigateToUrl, getActiveProjectIdentityLock, logActivity, signal }) => {
  if (loadSettings().telnyxConfig?.autoVerifyInboxCode === false) return { outcome: "failed", text: "The owner doesn't want you to read codes from his inbox. Ask him for it." };
  const { companyEntityId } = getActiveProjectIdentityLock();
  const isInbox = (tab: AgentTab) => mailHost.test(URL.parse(tab.url)?.hostname ?? "") && (tab.companyEntityId ?? companyEntityId) === companyEntityId;
  const isInFront = ({ id }: AgentTab) => id === agent.activeTabId;
  const sender = actionText(action, "senderDomain");
  const [senderDomain = sender] = /\.\p{L}/u.test(sender) ? [] : knownServiceDomains(sender);
  // Any other page could show a code of its own making.
  let [ok, message] = [false, "⚠️ The company's inbox isn't open. Open its mail in a tab first."];
  // The company may have several, and nobody knows to which the mail went.
  for (const inbox of agent.tabs.filter(isInbox).toSorted((one, other) => Number(isInFront(other)) - Number(isInFront(one)))) {
    if (!isInFront(inbox)) await agent.switchTab(inbox.id);
    if (inbox.isAsleep) await agent.waitForNetworkAndDomIdle();
    signal.throwIfAborted();
    ({ ok, message } = await receptionistTelephony.autoVerifyCompanyInbox(senderDomain, execScriptInPage, navigateToUrl));
    if (ok) break;
  }
  logActivity(action.tool, message, ok ? undefined : { status: "failed" });
  return { outcome: ok ? "done" : "failed", text: escapeOutsideText(message) };
};
