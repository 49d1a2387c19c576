import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import { isLocalDevUrl } from "#common/net/local-server.ts";
import { hasSameAccounts } from "#common/net/public-site.ts";
import { shorten } from "#common/text/shorten.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { signIns } from "../press/press-of-step.ts";
import { isKnownSignIn } from "./known-sign-ins.ts";
import type { StepFacts } from "./step-guards.ts";
import { wantedAddress } from "./wanted-address.ts";

type FormFacts = Pick<StepFacts, "currentUrl" | "signInAddress" | "savedSecret" | "formPlace" | "hasReadOutside" | "linkPlaces">;

/**
 * Whether a form that would get a saved secret may be a visitor's, on the very site that it was saved for: others have led there, and neither the
 * site's own menu nor the saved address does.
 */
export function mayBeOthersForm(action: AgentAction, facts: FormFacts): boolean {
  const { currentUrl, formPlace, hasReadOutside } = facts;
  const savedFor = savedAddressOf(facts);
  if (!savedFor || !hasReadOutside) return false;
  const places = [currentUrl, wantedAddress(action)].filter((place) => hasSameAccounts(place, savedFor) && !isOwnPlace(place, savedFor, facts));
  return places.some((place) => [place, place === currentUrl ? (formPlace?.cameFrom ?? "") : ""].some((address) => isListed(address, facts)));
}

/** The other site that a form would send a saved sign-in to; "" for none. */
export function foreignTargetOf(action: AgentAction, facts: FormFacts): string {
  const { currentUrl, formPlace, signInAddress } = facts;
  const isHere = signIns.has(action.tool) && hasSameAccounts(signInAddress, currentUrl);
  return (isHere && formPlace?.sendsTo.find((target) => !hasSameAccounts(target, signInAddress))) || "";
}

/** Whoever types a saved password by its handle signs in, too. */
export function usesSavedSignIn({ tool }: AgentAction, { savedSecret }: Pick<StepFacts, "savedSecret">): boolean {
  return signIns.has(tool) || (tool === "type" && savedSecret !== null);
}

/** Whether a saved sign-in would go into a form in front of which nobody knows yet that it only signs in: the same password may also remove a shop. */
export function isNewForm(action: AgentAction, { formPlace, currentUrl, signInAddress, savedSecret }: FormFacts): boolean {
  const isThere = usesSavedSignIn(action, { savedSecret }) && formPlace !== undefined && formPlace.says !== "";
  return isThere && (!signInAddress || hasSameAccounts(signInAddress, currentUrl)) && !isKnownSignIn(formPlace, currentUrl);
}

const longestAddress = 150;

/** For whoever has to judge that: where the form stands, what it sends where, and what its page says there. */
export function describeForm(action: AgentAction, facts: FormFacts): string {
  const isNew = isNewForm(action, facts);
  if (!isNew && !mayBeOthersForm(action, facts)) return "";
  const { sendsTo = [], alsoSends = [], presets = [], says = "" } = facts.formPlace ?? {};
  const [saved, here, ...targets] = [savedAddressOf(facts), facts.currentUrl, ...sendsTo.slice(0, 3)].map((address) => shorten(address, longestAddress));
  const others = [...alsoSends, ...presets];
  return [
    `${saved === here ? "It was saved for this page, and its form stands" : `It was saved for ${saved}, but this form stands`} at ${here}${targets.length > 0 ? ` and sends it to ${targets.join(", ")}` : ""}`,
    isNew && others.length > 0 && `Its form also sends:\n${others.join("\n")}`,
    isNew && `The page says around its password field:\n${says}`,
  ].filter(Boolean).join("\n");
}

/** Where the sign-in or secret belongs that a step uses. */
export function savedAddressOf({ signInAddress, savedSecret }: Pick<StepFacts, "signInAddress" | "savedSecret">): string {
  return signInAddress || (savedSecret?.url ?? "");
}

function isOwnPlace(place: string, savedFor: string, { linkPlaces }: FormFacts): boolean {
  const page = pageOf(place);
  return isLocalDevUrl(place) || page === pageOf(savedFor) || [page, normalizeUrlForComparison(place)].some((address) => linkPlaces?.framed.has(address));
}

/** Also where it lies below an address that stood there: /eve/login below /eve. */
function isListed(address: string, { linkPlaces }: FormFacts): boolean {
  // Addresses of mail are compared as "", and so is a page that nothing led to.
  const isThere = (place: string) => place !== "" && linkPlaces?.listed.has(place) === true && !linkPlaces.framed.has(place);
  let folder = pageOf(address);
  if (isThere(normalizeUrlForComparison(address))) return true;
  // The site's first page is nobody else's.
  for (; URL.canParse(folder) && new URL(folder).pathname !== "/"; folder = folder.slice(0, folder.lastIndexOf("/"))) if (isThere(folder)) return true;
  return false;
}

/** Without what stands behind its path. */
function pageOf(address: string): string {
  return normalizeUrlForComparison(address.replace(/[?#].*/s, ""));
}
