import { z } from "zod";
import { entriesOf } from "#common/stored/entries.ts";
import { namesSite, originKeyOf } from "#conversation/limits/lease-origins.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import type { StepFacts } from "./step-guards.ts";

/** Sites at which the agent has typed a password in any chat: most owners sign in only once. */
const accounts = storedRecord<string[]>({ key: "daravor_account_sites_v1", schema: entriesOf(z.string()), initial: [] });
const mostKept = 500;

/** To be called when a password is typed there. */
export function noteAccount(address: string): void {
  const site = originKeyOf(address);
  if (site && !accounts.getState().includes(site)) accounts.update((known) => [...known, site].slice(-mostKept));
}

/** Whether the owner has sent the agent to a site at which he has an account. */
export function isSentToAccount(address: string, { ownersChat, ownSites }: Pick<StepFacts, "ownersChat" | "ownSites">): boolean {
  const site = originKeyOf(address);
  return ownSites?.has(site) === true || (accounts.getState().includes(site) && namesSite(ownersChat, address));
}
