import { isLocalDevUrl } from "#common/net/local-server.ts";
import { hasSameAccounts } from "#common/net/public-site.ts";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { wrongAccountOf } from "../guards/account-guard.ts";
import { isGravePress } from "../guards/element-guards.ts";
import { isFreeOpening } from "../guards/free-address.ts";
import { isPayment } from "../guards/money-guard.ts";
import { isPayrollAddress } from "../guards/payroll-guard.ts";
import { isWantedSite } from "../guards/seen-sites.ts";
import { foreignTargetOf } from "../guards/sign-in-form.ts";
import { isFoundAsked } from "../judge-step.ts";
import { typedIn } from "../second-look/steps-done.ts";
import { wasFoundBefore } from "../second-look/found-entries.ts";
import { isDeletion, isOpening, nameOf, passesOnText, textsThatDiffer, wasLetGo } from "./allowed-requests.ts";
import { callsReading } from "./known-calls.ts";
import { isCount, isForReader } from "./known-places.ts";
import { isKnownReading } from "./known-readings.ts";
import { namesNewTerms } from "./opening-terms.ts";
import { isKnownCode } from "./operation-codes.ts";
import { opensFirst, pressesButton, pressOf } from "./press-of-step.ts";
import { placeOf, type PressSoFar } from "./press-so-far.ts";
import { partsOf } from "./request-parts.ts";
import { isOfSignIn, showsPassword } from "./request-of-sign-in.ts";
import { fetchesChoices, fetchesOpened, isPlainFetch, looksUpTyped } from "./shown-fetches.ts";
import { holdsUnseen } from "./unseen-texts.ts";

type Row = readonly [because: string, verdict: "free" | "look", applies: (request: HeldRequest, press: PressSoFar) => boolean];

/** From top to bottom, the first that applies decides: "free" by a fact, or "look" for a doubt that no later fact takes away. */
const rows: readonly Row[] = [
  ["it was refused before", "look", ({ wasRefused }) => wasRefused],
  ["the owner has let this secret go there", "free", isAllowedSecret],
  ["it carries a saved secret", "look", ({ secretOf }) => secretOf !== undefined],
  ["the owner has allowed the step", "free", (request, { step, facts }) => step.isApproved === true && (facts.isOwnersStep || !isFormOfNextPage(request, facts))],
  ["his own app is tested", "free", ({ url }, { facts }) => facts.testsOwnApp && isLocalDevUrl(url)],
  ["a saved sign-in goes to its own site", "free", (request, { step }) => isOfSignIn(request, step)],
  ["it puts a saved password into an address", "look", showsPassword],
  ["this press has sent the same, and its site hasn't taken it yet", "free", (request, press) => press.sent.has(nameOf(request)) && !press.isDenied && !isTakenAlready(request, press)],
  ["it holds a text that nobody has looked at", "look", (request, { step }) => holdsUnseen(step.task, request)],
  ["it deletes what nobody has seen", "look", (request, press) => isDeletion(request) && !mayDelete(press)],

  ["he is known there, and this chat hasn't led there", "look", (request, { step, facts, isFound }) => pressOf(step.action) !== null && !isFound && !request.isByItself && !isOpening(request) && !isWantedSite(facts.currentUrl, facts)],

  // What only shows or counts something, and what was judged earlier in this task. This holds in plan mode, too.
  ["it fetches what was opened", "free", (request, { facts }) => fetchesOpened(request, facts)],
  ["it fetches what a field offers", "free", (request, { step, facts }) => fetchesChoices(request, step.action, facts)],
  ["it looks up what is typed", "free", (request, { step, facts }) => looksUpTyped(request, step.action, facts)],
  ["a look has found that it only reads", "free", (request, { step, facts }) => !isOpening(request) && isKnownReading(request, textsThatDiffer(step, facts)) && isKnownCode(request, facts.element.button || facts.element.label, facts.element.address)],
  ["a look has found that all calls of that name only read", "free", callsReading],
  ["a look has found that it only counts", "free", (request, { step, facts }) => isCount(request, typedIn(step.task), facts.wordOrigins, [facts.element.button, facts.element.label])],
  ["the page says what it costs, which nobody has looked at", "look", (request, { facts }) => isOpening(request) && request.url === facts.element.address && namesNewTerms(facts)],
  ["it opens what anybody may open", "free", (request, { step, facts }) => isOpening(request) && isFreeOpening(request, step.action, facts)],
  ["a look has seen where this link leads", "free", (request, { step, facts }) => isOpening(request) && request.url === facts.element.address && isFoundAsked(step, facts) && !wasFoundBefore(step.task, { action: step.action, facts })],
  ["the same was let go on this page", "free", (request, press) => wasLetGo(request, press.step, press.facts) && !press.doneBefore(request)],
  ["a text that was judged goes to its page's own site", "free", (request, { step, facts }) => passesOnText(request, step, facts)],

  // What goes on with a press that was judged.
  ["the owner has denied this press", "look", (_, { isDenied }) => isDenied],
  ["plan mode is on", "look", (_, { facts }) => facts.executionMode === "plan"],
  ["its site has taken the same already", "look", isTakenAlready],
  ["a press that he wants fetches what it shows", "free", (request, { isFound }) => isFound && isPlainFetch(request)],
  ["a press that he wants saves a file", "free", ({ method }, { isFound, step, facts }) => method === "SAVE" && (isFound || isFoundAsked(step, facts))],
  ["the same was done before", "look", (request, press) => press.doneBefore(request) !== ""],
  ["it pays somebody", "look", pays],
  ["whoever has just connected says who he is", "free", (request, { hasAsked, sockets }) => hasAsked && request.method === "SEND" && sockets.has(placeOf(request)) && !isDeletion(request)],
  ["it leaves from another account", "look", (_, { hasAsked, step, facts }) => !hasAsked && wrongAccountOf(step.action, facts) !== ""],
  ["where its site only reads, it tells what has just gone there", "free", repeatsToReader],
  ["it goes on with what a look has seen", "free", (request, press) => !comesOfOpening(request, press) && press.seen.takes(request)],
];

/** Who has judged what a page wants to send, so that it may leave at once; or why somebody has to look at it. To be asked once for each request. */
export function whoHasJudged(request: HeldRequest, press: PressSoFar): { isFree: boolean; because: string } {
  const [because, verdict] = rows.find(([, , applies]) => applies(request, press)) ?? ["nobody has judged it", "look"];
  return { isFree: verdict === "free", because };
}

/** He has allowed it with the step, before it was typed. */
function isAllowedSecret({ secretOf, url }: HeldRequest, { step, facts }: PressSoFar): boolean {
  return secretOf !== undefined && step.isApproved === true && !facts.isOwnersStep && hasSameAccounts(url, foreignTargetOf(step.action, facts));
}

/** The page that answers an order may send a form of its own at once, which nobody has told him of. */
function isFormOfNextPage({ cause, method, page }: HeldRequest, { currentUrl }: PressSoFar["facts"]): boolean {
  return cause === "form" && method !== "GET" && page.replace(/#.*/, "") !== currentUrl.replace(/#.*/, "");
}

function isTakenAlready(request: HeldRequest, press: PressSoFar): boolean {
  return request.followsSuccess === true && press.doneBefore(request) !== "";
}

/** Whoever has judged an address, or a link, hasn't seen what its page does by itself. */
function comesOfOpening({ isByItself }: HeldRequest, { step: { action }, facts }: PressSoFar): boolean {
  return isByItself === "opening" && (!pressesButton(action) || facts.element.use === "link");
}

/** Whoever has looked at "Delete" beside a name has seen what is lost. */
function mayDelete({ step, facts }: PressSoFar): boolean {
  return isGravePress(step.action, facts) && !opensFirst(facts.element.button) && isFoundAsked(step, facts);
}

/** Many a form shows whom its letter will reach, and sends all of it there, too. */
function repeatsToReader(request: HeldRequest, { sent }: PressSoFar): boolean {
  if (request.headers || !isForReader(request)) return false;
  const { path, operations, parts } = partsOf(request);
  const isTold = (other: HeldRequest) => {
    const told = new Set(partsOf(other).parts.map(({ name, value }) => `${name}=${value}`));
    return hasSameAccounts(other.url, request.url) && partsOf(other).path !== path && parts.every(({ name, value }) => told.has(`${name}=${value}`));
  };
  return operations === "" && [...sent.values()].some(isTold);
}

function pays(request: HeldRequest, { step, facts, maySpend }: PressSoFar): boolean {
  return (facts.asksAboutPayroll && isPayrollAddress(request.url)) || (!maySpend && isPayment(step.action, facts, [request]));
}
