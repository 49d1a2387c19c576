import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import { isLocalDevUrl } from "#common/net/local-server.ts";
import { hasSameAccounts } from "#common/net/public-site.ts";
import { checksumOf } from "#common/text/checksum.ts";
import { shorten } from "#common/text/shorten.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import type { FormPlace } from "../../../in-page/sign-in/read-form-place.ts";
import { keepReadingName, knowsReadingName } from "../press/known-readings.ts";
import { signIns } from "../press/press-of-step.ts";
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

/** What else a form would send that signs in: a box may let somebody else into the account. */
export function sentWithSignIn(action: AgentAction, { formPlace, currentUrl }: Pick<FormFacts, "formPlace" | "currentUrl">): readonly string[] {
  return signIns.has(action.tool) && formPlace ? sentBesideSignIn(formPlace, currentUrl) : [];
}

/** What a form has ticked by itself, such as "Stay signed in", one look knows for each later time. */
export function sentBesideSignIn({ alsoSends, presets }: FormPlace, page: string): string[] {
  return [...alsoSends, ...presets.filter((preset) => !knowsReadingName(nameOfPreset(preset, page)))];
}

/** To be called with a form that was let go. */
export function keepPresets({ presets }: FormPlace, page: string): void {
  for (const preset of presets) keepReadingName(nameOfPreset(preset, page));
}

function nameOfPreset(preset: string, page: string): string {
  return `sign-in ${checksumOf(`${originKeyOf(page)}\n${preset}`)}`;
}

const longestAddress = 150;

/** For whoever has to judge that: where the form stands, and what it sends where. */
export function describeForm(action: AgentAction, facts: FormFacts): string {
  const others = sentWithSignIn(action, facts);
  return [describePlace(action, facts), others.length > 0 && `Its form also sends:\n${others.join("\n")}`].filter(Boolean).join("\n");
}

function describePlace(action: AgentAction, facts: FormFacts): string {
  if (!mayBeOthersForm(action, facts)) return "";
  const [saved = "", here = "", ...targets] = [savedAddressOf(facts), facts.currentUrl, ...(facts.formPlace?.sendsTo ?? [])].map((address) => shorten(address, longestAddress));
  return `It was saved for ${saved}, but this form stands at ${here}${targets.length > 0 ? ` and sends it to ${targets.slice(0, 3).join(", ")}` : ""}`;
}

function savedAddressOf({ signInAddress, savedSecret }: FormFacts): string {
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
