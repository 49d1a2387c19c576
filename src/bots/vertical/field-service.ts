import { currentSettings } from "#settings/settings-store.ts";

/** For an hour of a crew, until the owner has set his own. */
export const usualCrewRateUsd = 185;
/** What the first questions to the owner propose. */
export const proposedCrewRateUsd = 125;

export const fieldServiceCrms = [
  { value: "jobber", label: "Jobber Field Service" },
  { value: "housecall_pro", label: "Housecall Pro" },
  { value: "servicetitan", label: "ServiceTitan" },
  { value: "custom_webhook", label: "Custom Webhook / Built-In Browser Session" },
] as const;

/** Where the owner hasn't chosen another. */
export const usualCrm = "jobber";

export function crewRateUsd(): number {
  return currentSettings.getState().fieldServiceConfig?.defaultHourlyRateUsd || usualCrewRateUsd;
}

/** Whether he has chosen it himself, as far as one can tell. */
export function isOwnersCrewRate(): boolean {
  return ![usualCrewRateUsd, proposedCrewRateUsd].includes(crewRateUsd());
}

export function sendsCrews(): boolean {
  return currentSettings.getState().fieldServiceConfig?.enabled === true;
}

/** Where the owner keeps his quotes; "" where he keeps none, it has no name, or only the settings' usual answer says so. */
export function nameOfOwnersCrm(): string {
  const { enabled = false, crmProvider = usualCrm } = currentSettings.getState().fieldServiceConfig ?? {};
  return (enabled && crmProvider !== "custom_webhook" && crmProvider !== usualCrm && fieldServiceCrms.find(({ value }) => value === crmProvider)?.label) || "";
}
