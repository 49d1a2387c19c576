import { typedAmount } from "../text/typed-number.ts";
import { factsOfTool } from "./all-tools.ts";

const defaultLimitMs = 30_000;
const longToolMs = 240_000;
/** Another computer works on a whole task; a service tells all that it holds only as fast as it likes; a program draws a whole film. */
const halfAnHour = 30 * 60_000;
const takesHalfAnHour = new Set([
  "remote_control_device", "jobber_full_account_backup", "stripe_export_payout_reconciliation", "godaddy_sync_domain_records", "ghl_sync_contacts_and_opportunities",
  // It stands for any of these.
  "execute_plugin_tool", "run_desktop_app_bridge",
]);

/** How long a tool may take. */
export function getToolTimeoutMs({ tool, waitMs }: { tool: string; waitMs?: unknown }): number {
  const name = tool.trim().toLowerCase();
  const waiting = (usualMs: number, longestMs: number) => {
    return Math.min(Math.max(wantedWait(waitMs, usualMs) + 15_000, defaultLimitMs), longestMs);
  };
  if (name === "watch_video") return waiting(300_000, 330_000);
  if (takesHalfAnHour.has(name)) return halfAnHour;
  if (name === "wait") return waiting(3500, 75_000);
  return factsOfTool(name)?.isLong ? longToolMs : defaultLimitMs;
}

/** In milliseconds. Models write "40000" and "5 s", too, and with 5 alone they mean seconds. */
export function wantedWait(waitMs: unknown, usualMs: number): number {
  const wanted = typedAmount(String(waitMs));
  return wanted > 0 ? Math.round(wanted < 100 ? wanted * 1000 : wanted) : usualMs;
}
