import { receptionistTelephony } from "#connectors/telephony/receptionist-telephony.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { loadSettings } from "#settings/settings-store.ts";
import type { ExtendedTool } from "./extended-tools.ts";

export const orderNumber: ExtendedTool = async (action, { getActiveProjectIdentityLock, logActivity, signal }) => {
  signal.throwIfAborted();
  const { companyEntityId } = getActiveProjectIdentityLock();
  const { ok, message } = await receptionistTelephony.provisionTelnyxPhoneAndSms(companyEntityId, actionText(action, "areaCode"));
  logActivity(action.tool, message, ok ? undefined : { status: "failed" });
  return { outcome: ok ? "done" : "failed", text: ok ? message : `⚠️ ${message}` };
};

export const routeCalls: ExtendedTool = async (action, { getActiveProjectIdentityLock, logActivity, signal }) => {
  const [number, from] = [actionText(action, "number"), actionText(action, "forwardedFrom")];
  const guide = receptionistTelephony.getZeroPortingCallForwardingGuide(number, from);
  signal.throwIfAborted();
  // The greeting is the owner's: he changes it in the settings.
  const { companyEntityId: companyId, companyName } = getActiveProjectIdentityLock();
  const { ok } = await receptionistTelephony.syncCloudReceptionistConfig({ didE164: number, companyId, companyName, forwardedFromDidE164: from });
  logActivity(action.tool, ok ? `The receptionist answers ${guide.receptionistDidE164}` : "The telephone service isn't connected", ok ? undefined : { status: "failed" });
  const state = ok ? "The receptionist answers this number from now on." : "⚠️ The telephone service isn't connected, so nobody answers that number yet.";
  return { outcome: ok ? "done" : "failed", text: `${state} The owner forwards his calls himself:\n${guide.summaryText}` };
};

export const verifyInbox: ExtendedTool = async (action, { execScriptInPage, navigateToUrl, logActivity, signal }) => {
  if (loadSettings().telnyxConfig?.autoVerifyInboxCode === false) return { outcome: "failed", text: "The owner doesn't want you to read codes from his inbox. Ask him for it." };
  signal.throwIfAborted();
  const { ok, message } = await receptionistTelephony.autoVerifyCompanyInbox(actionText(action, "senderDomain"), execScriptInPage, navigateToUrl);
  logActivity(action.tool, message, ok ? undefined : { status: "failed" });
  return { outcome: ok ? "done" : "failed", text: message };
};
