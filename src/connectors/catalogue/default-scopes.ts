import type { ConnectorScope } from "./connector-types.ts";

/** What the agent may do in a service. Whether a call reads or changes, the studio knows; what moves money, the owner is asked about each time. */
export const usualScopes: readonly ConnectorScope[] = [
  { id: "read", defaultEnabled: true, lockedHumanApproval: false },
  { id: "change", defaultEnabled: true, lockedHumanApproval: false },
  { id: "money", defaultEnabled: false, lockedHumanApproval: true },
];

export const scopeLabels: Readonly<Record<string, string>> = {
  read: "Read", change: "Send and change, when you have asked for it", money: "Move money: you are asked each time",
};
