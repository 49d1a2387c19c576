import { domainScopesOf, isInScope } from "../ledger/domain-scope.ts";
import type { Reading } from "./reading.ts";

/** "" for none, or where nobody knows. */
export interface UsedByWork {
  site: string;
  account: string;
}

/** Whether the work in the chat can't go on as it was. A quick model may hear only what he wants, and not that this ends it. */
export function endsWork({ interrupts, changesNothing, leavesOut, account }: Reading, uses: UsedByWork): boolean {
  const usesOtherAccount = uses.account !== "" && account !== "" && account.trim().toLowerCase() !== uses.account;
  return interrupts || changesNothing || usesOtherAccount || leavesOut.flatMap(domainScopesOf).some((scope) => isInScope(uses.site, scope));
}
