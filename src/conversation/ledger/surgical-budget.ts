/*
 * Holds a mission to a few paid calls and a sum of dollars, both kept in its ledger.
 * checkSurgicalApiBudget only reads these totals, so it belongs before a call;
 * recordSurgicalApiSpend raises them, and a call that is not recorded does not count. Both answer
 * with the totals that spentOf reads.
 */
import type { SurgicalApiSpendEntry } from "./ledger-record.ts";
import { missionIdOf } from "./mission-checklist.ts";
import { changeMissionLedger, getMissionLedger } from "./mission-ledger.ts";

const mostCalls = 3;
const ceilingUsd = { ownKey: 0.25, managed: 1 };

export interface SurgicalApiSpend {
  missionId: string;
  callCount: number;
  spendUsd: number;
}

export interface SurgicalApiBudgetDecision extends SurgicalApiSpend {
  allowed: boolean;
  /** Only when refused. */
  reason?: string;
}

/** Whether the chat's mission may call the paid reviewer once more. */
export function checkSurgicalApiBudget(
  sessionId?: string,
  { isPersonalByok = false, explicitlyApproved = false } = {},
): SurgicalApiBudgetDecision {
  const spent = spentOf(sessionId);
  const { missionId, callCount, spendUsd } = spent;
  const ceiling = isPersonalByok ? ceilingUsd.ownKey : ceilingUsd.managed;
  // Both limits refuse once reached: after 3 calls there is no fourth. The ceiling looks at past
  // spending only, so $0.24 on an own key still allows a call that may end above $0.25. When both
  // are reached, the reason names the calls.
  const limit =
    callCount >= mostCalls
      ? `call cap reached (${callCount}/${mostCalls} calls for ${missionId})`
      : spendUsd >= ceiling
        ? `spend ceiling reached ($${spendUsd.toFixed(4)} / $${ceiling.toFixed(2)} for ${missionId})`
        : null;
  // Approval lifts both limits, and the decision then carries no reason.
  if (!limit || explicitlyApproved) return { ...spent, allowed: true };
  const reason = `Mission surgical API ${limit}. Approve override or use Docked Web-AI (consult_web_ai) at $0.`;
  return { ...spent, allowed: false, reason };
}

/** Counts a call of the paid reviewer. */
export function recordSurgicalApiSpend(
  sessionId: string | undefined,
  entry: Partial<SurgicalApiSpendEntry> & Pick<SurgicalApiSpendEntry, "mode">,
): SurgicalApiSpend {
  const costUsd = amount(entry.costUsd);
  const recorded: SurgicalApiSpendEntry = {
    mode: entry.mode,
    costUsd,
    promptTokens: Math.round(amount(entry.promptTokens)),
    cachedTokens: Math.round(amount(entry.cachedTokens)),
    thoughtsTokens: Math.round(amount(entry.thoughtsTokens)),
    outputTokens: Math.round(amount(entry.outputTokens)),
    timestamp: entry.timestamp ?? Date.now(),
  };
  // Rounding to six decimals keeps float residue out of the sum, as in 0.1 + 0.2. The history
  // drops all but its last 20 entries, so the totals cannot be rebuilt from it.
  changeMissionLedger(sessionId, (ledger) => ({
    ...ledger,
    surgicalApiCallCount: ledger.surgicalApiCallCount + 1,
    surgicalApiSpendUsd: Number((ledger.surgicalApiSpendUsd + costUsd).toFixed(6)),
    surgicalApiHistory: [...ledger.surgicalApiHistory, recorded].slice(-20),
  }));
  return spentOf(sessionId);
}

function spentOf(sessionId: string | undefined): SurgicalApiSpend {
  const ledger = getMissionLedger(sessionId);
  return {
    missionId: missionIdOf(ledger),
    callCount: ledger.surgicalApiCallCount,
    spendUsd: ledger.surgicalApiSpendUsd,
  };
}

/**
 * One NaN would stay in the sum for good and make every comparison with the ceiling false; a
 * negative cost would win budget back. Both count as 0.
 */
function amount(value: number | undefined): number {
  return value !== undefined && Number.isFinite(value) ? Math.max(0, value) : 0;
}
