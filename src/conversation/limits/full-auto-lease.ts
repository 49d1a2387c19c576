import { chatFact } from "../session/chat-fact.ts";
import { originKeyOf, originKeysOf } from "./lease-origins.ts";

/** The owner's leave to let the agent work on some sites without asking, for a while. */
export interface FullAutoLease {
  sessionId: string;
  companyEntityId: string;
  grantedAt: number;
  expiresAt: number;
  ttlMs: number;
  /** In the form of `originKeyOf`. */
  allowedOrigins: string[];
  /** No lease ever lets money move. */
  allowFinancialDisbursementOverride: false;
  grantedBy: "human_ui_click";
}

interface LeaseHolder {
  sessionId: string;
  companyEntityId: string;
}

const defaultFullAutoLeaseMs = 30 * 60_000;
const longestLeaseMs = 2 * 60 * 60_000;
const shortestLeaseMs = 60_000;
/** Computers put their clocks right now and then. */
const clockSwayMs = 60_000;

/** One for each company. */
const leases = chatFact<readonly FullAutoLease[]>([]);

/** Replaces the lease that the same chat and company had. */
export function grantFullAutoLease({
  allowedOrigins,
  ttlMs = defaultFullAutoLeaseMs,
  nowMs = Date.now(),
  ...holder
}: LeaseHolder & { allowedOrigins: readonly string[]; ttlMs?: number; nowMs?: number }): FullAutoLease {
  const lengthMs = Math.max(shortestLeaseMs, Math.min(ttlMs, longestLeaseMs));
  const lease: FullAutoLease = {
    ...holderOf(holder),
    grantedAt: nowMs,
    expiresAt: nowMs + lengthMs,
    ttlMs: lengthMs,
    allowedOrigins: originKeysOf(allowedOrigins),
    allowFinancialDisbursementOverride: false,
    grantedBy: "human_ui_click",
  };
  revokeFullAutoLease(lease.sessionId, lease.companyEntityId);
  leases.update(lease.sessionId, (others) => [...others, lease]);
  return lease;
}

export function readFullAutoLease({ nowMs = Date.now(), ...holder }: LeaseHolder & { nowMs?: number }): FullAutoLease | null {
  const { sessionId, companyEntityId } = holderOf(holder);
  const lease = leases.get(sessionId).find((known) => known.companyEntityId === companyEntityId);
  // A clock that was set back would make it last longer.
  if (lease && nowMs <= lease.expiresAt && nowMs >= lease.grantedAt - clockSwayMs) return lease;
  if (lease) revokeFullAutoLease(sessionId, companyEntityId);
  return null;
}

export function revokeFullAutoLease(sessionId: string, companyEntityId: string): void {
  const holder = holderOf({ sessionId, companyEntityId });
  leases.update(holder.sessionId, (all) => all.filter((lease) => lease.companyEntityId !== holder.companyEntityId));
}

/** The owner wants to be asked again. He may say so in another chat than the one that he has set free. */
export function revokeAllFullAutoLeases(): void {
  for (const sessionId of leases.getState().keys()) leases.forget(sessionId);
}

/** When the next of them runs out; null when none holds any more. */
export function nextLeaseEnd(): number | null {
  const ends = [...leases.getState().values()].flat().map(({ expiresAt }) => expiresAt).filter((end) => end >= Date.now());
  return ends.length > 0 ? Math.min(...ends) : null;
}

export function isOriginCoveredByLease(url: string, lease: FullAutoLease | null): boolean {
  return lease?.allowedOrigins.includes(originKeyOf(url)) ?? false;
}

function holderOf({ sessionId, companyEntityId }: LeaseHolder): LeaseHolder {
  return {
    sessionId: sessionId.trim() || "default_session",
    companyEntityId: companyEntityId.trim().toLowerCase() || "default_company",
  };
}
