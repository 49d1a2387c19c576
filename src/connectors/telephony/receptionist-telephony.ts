import { getZeroPortingCallForwardingGuide } from "./call-forwarding.ts";
import { fetchCloudInboxEvents, provisionBusinessPhoneAndSms, syncCloudReceptionistConfig } from "./cloud-receptionist.ts";
import { autoVerifyCompanyInbox } from "./inbox-verifier.ts";
import { isPhoneOptedOutOfSms, recordSmsOptOut } from "./optout-ledger.ts";
import { checkTcpaOutreachCompliance } from "./outreach-guard.ts";
import { getSafeHarborReceptionistConfig, setSafeHarborReceptionistConfig } from "./safe-harbor.ts";

/** The receptionist who answers a company's calls and messages, and what the law asks of it. */
export const receptionistTelephony = {
  recordSmsOptOut, isPhoneOptedOutOfSms, checkTcpaOutreachCompliance,
  getSafeHarborReceptionistConfig, setSafeHarborReceptionistConfig,
  getZeroPortingCallForwardingGuide, syncCloudReceptionistConfig, fetchCloudInboxEvents, autoVerifyCompanyInbox,
  provisionTelnyxPhoneAndSms: provisionBusinessPhoneAndSms,
};
