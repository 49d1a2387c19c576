/*
 * Tells what stands behind steps that reach phones, mail, the stream and outside services. The
 * phone finders read the receptionist's record of the active company, the stream finder resolves a
 * cue to what it sets off, and calls to official APIs go to a finder of their own. Tools whose
 * parameters already say everything share `saysAll`.
 */
import { evaluateStreamVoiceOrGestureTrigger } from "#bots/vertical/stream-cues.ts";
import type { businessToolFacts } from "#common/tools/business-tools.ts";
import { receptionists } from "#connectors/telephony/receptionists.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { textIn } from "../changed-bot.ts";
import { findRecordAtService } from "./record-at-service.ts";
import { saysAll, type FindersOf, type Meant } from "./finder.ts";

/**
 * A company without a receptionist has no record, so callers fall back to an empty object and then
 * tell nothing.
 */
function deskOf({ agent }: Meant) {
  return receptionists.getState()[agent.getActiveProjectIdentityLock().companyEntityId];
}

export const ofBusiness: FindersOf<typeof businessToolFacts> = {
  /** `deedAtService` tells what the service's own document says of the call. */
  call_official_api: findRecordAtService,
  jobber_full_account_backup: saysAll,
  stripe_export_payout_reconciliation: saysAll,
  godaddy_sync_domain_records: saysAll,
  ghl_sync_contacts_and_opportunities: saysAll,
  async provision_business_phone_and_sms(step) {
    // Only a company that already has a number loses something by getting a new one.
    const { didE164 = "" } = deskOf(step) ?? {};
    return didE164 ? [`his company has the number ${didE164}, in place of which its receptionist answers the new one`] : [];
  },
  async route_inbound_call(step) {
    const { didE164 = "", forwardedFromDidE164: from } = deskOf(step) ?? {};
    return didE164 ? [`his company's receptionist answers ${didE164}${from ? `, also for those who call ${from}` : ""}`] : [];
  },
  async verify_company_inbox({ action }) {
    return [`nobody here has read the newest mail from ${actionText(action, "senderDomain")}. If a link stands in it, that is opened, too, and confirms whatever the mail is about`];
  },
  /** "peace_sign" */
  async trigger_obs_stream_action({ action }) {
    // The cue is looked up with the step's own words and gesture: "open_palm" gives "SetInputMute,
    // BRB Privacy Screen, brb_banner". Parts that a cue doesn't have are left out of the list.
    const { matched, obsAction, obsScene, overlayEffect } = evaluateStreamVoiceOrGestureTrigger({ voiceTranscript: actionText(action, "voiceTranscript"), gesture: textIn(action, "gesture") });
    return matched ? [`this cue stands for: ${[obsAction, obsScene, overlayEffect].filter(Boolean).join(", ")}`] : [];
  },
};
