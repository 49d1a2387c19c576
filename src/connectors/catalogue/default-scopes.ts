import type { ConnectorScope } from "./connector-types.ts";

/** In every service, the agent may do the same four kinds of things. */
export const usualScopes: readonly ConnectorScope[] = [
  { id: "read", defaultEnabled: true, lockedHumanApproval: false },
  { id: "draft", defaultEnabled: true, lockedHumanApproval: false },
  { id: "send", defaultEnabled: true, lockedHumanApproval: false },
  { id: "money", defaultEnabled: false, lockedHumanApproval: true },
];

export const scopeLabels: Readonly<Record<string, string>> = {
  read: "Read", draft: "Prepare drafts", send: "Send and change, when you have asked for it", money: "Move money: you do that yourself",
};
