import { planModeIsOn } from "../actions/guards/plan-mode-refusal.ts";
import type { ActivityLogEntry } from "../core/contract.ts";

const rememberedMs = 1_800_000;
const mostLines = 6;
const securityWords = /🛡️|SECURITY TELEMETRY|Vault|password|2FA/i;

/** What lately happened to sign-ins and secrets, and what was refused. Takes the log newest first, as it is kept. */
export function recentSecurityLines(log: readonly ActivityLogEntry[], now: number): string[] {
  return log
    .filter(({ timestamp, actionType, status, summary }) =>
      timestamp >= now - rememberedMs
      // The owner may have ended it since; the task's ledger tells the mode.
      && !summary.startsWith(planModeIsOn)
      && (actionType === "login" || actionType === "save_vault" || status === "blocked" || securityWords.test(summary)))
    .slice(0, mostLines)
    .map(({ timestamp, actionType, status, summary }) =>
      `[${new Date(timestamp).toLocaleTimeString("en-GB")}] [${status.toUpperCase()}] ${actionType}: ${summary}`);
}
