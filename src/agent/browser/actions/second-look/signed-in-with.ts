import { setNewest } from "#common/keep-newest.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import type { StepFacts } from "../guards/step-guards.ts";

const mostKept = 100;
/** By the cookies in use and the site, the saved account with which the agent has signed in there last. */
const accounts = new Map<string, string>();

/** To be called when a saved sign-in has worked. `addresses`: of its form, and of the page to which it has led. */
export function noteSignedInWith(account: string, addresses: readonly string[], partition = ""): void {
  for (const address of addresses) setNewest(accounts, keyOf(address, partition), account, mostKept);
}

/** Few pages show who is signed in there: "" for nobody whom the agent has signed in. */
export function signedInWith({ currentUrl, tab }: Pick<StepFacts, "currentUrl" | "tab">): string {
  return accounts.get(keyOf(currentUrl, tab?.partition)) ?? "";
}

function keyOf(address: string, partition = ""): string {
  return `${partition} ${originKeyOf(address)}`;
}
