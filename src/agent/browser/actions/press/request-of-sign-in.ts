import { hasSameAccounts } from "#common/net/public-site.ts";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { mayLandOnDeed } from "../guards/free-address.ts";
import type { ToolStep } from "../tool-step.ts";
import { isCommonValue, isNameOfRecord } from "./part-kinds.ts";
import { signIns } from "./press-of-step.ts";
import { partsOf } from "./request-parts.ts";

/**
 * Whether a request belongs to a saved sign-in: it carries that to its own site, fetches something there, or shows what it has opened. What its
 * page tells the site beside that is a deed of its own, and so is what the next page does in his name as it opens.
 */
export function isOfSignIn(request: HeldRequest, { action, agent }: ToolStep): boolean {
  const { method, url, signsIn = false, isArriving = false, isByItself } = request;
  if (!signIns.has(action.tool) || !hasSameAccounts(url, agent.currentUrl) || mayLandOnDeed(request)) return false;
  // From an address, others may learn a password.
  if (showsPassword(request)) return false;
  return method === "GET" || method === "COOKIE" || signsIn || (isArriving && isByItself !== "opening") || tellsOnlyWho(request, agent.vaultEntries.map(({ username }) => username));
}

/** A form that wasn't made for passwords puts them into the address of the next page. */
export function showsPassword({ method, signsIn }: HeldRequest): boolean {
  return method === "GET" && signsIn === true;
}

/** Many a page asks for the password only when it knows who comes, or makes a code of it. */
function tellsOnlyWho(request: HeldRequest, names: readonly string[]): boolean {
  const { parts } = partsOf(request);
  const isName = (value: string) => names.some((name) => name !== "" && name.toLowerCase() === value.trim().toLowerCase());
  return parts.some(({ value }) => isName(value)) && parts.every((part) => isName(part.value) || part.value === "true" || isCommonValue(part.value) || isNameOfRecord(part));
}
