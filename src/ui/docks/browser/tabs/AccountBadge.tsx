/*
 * Shows the account of a tab as a small label, with an icon for a wrong account or an empty
 * profile; in a narrow container the text goes and the icons stay.
 */
import { TriangleAlert, UserRound } from "lucide-react";
import type { AgentTab } from "#agent/browser/core/contract.ts";
import { accountBadgeOf } from "./tab-texts.ts";

/** Whose tab it is, in the colour of how sure that is. */
export function AccountBadge({ tab }: { tab: AgentTab }) {
  const badge = accountBadgeOf(tab);
  // Tabs without an account to name get no badge.
  if (!badge) return null;
  return (
    <span data-tone={badge.tone} className="flex min-w-0 items-center gap-1 text-label text-tone [&_.lucide]:size-3">
      {badge.isMismatch && <TriangleAlert aria-label="Wrong account" className="shrink-0" />}
      {badge.isEmptyProfile && <UserRound aria-label="Not signed in yet" className="shrink-0" />}
      <span className="truncate @max-[9rem]:hidden">{badge.text}</span>
    </span>
  );
}
