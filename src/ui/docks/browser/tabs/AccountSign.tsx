import { TriangleAlert, UserRound } from "lucide-react";
import type { AccountBadge } from "./tab-texts.ts";

/** The first letter of an account, in the colour of how sure it is: it tells tabs apart where there is no room for more. */
export function AccountSign({ text, tone, isMismatch, isEmptyProfile }: AccountBadge) {
  const look = "grid size-4.5 shrink-0 place-items-center rounded-full bg-tone/15 text-label leading-none text-tone uppercase [&_.lucide]:size-3";
  return (
    <span data-tone={tone} className={look}>
      {isMismatch && <TriangleAlert aria-label="Wrong account" />}
      {!isMismatch && isEmptyProfile && <UserRound aria-label="Not signed in yet" />}
      {!isMismatch && !isEmptyProfile && <span aria-hidden>{text.slice(0, 1)}</span>}
    </span>
  );
}
