/*
 * Decides whether requests held back during a press may leave the page, and asks the owner where a
 * second look doesn't settle it. mayLeave goes through the cases that need no question first, then
 * asks, and after a yes checks that the page still shows what was agreed to. The answers build up
 * on the shared PressSoFar, so an earlier no, or the end of the press, decides later requests too.
 * What is let go is recorded for later checks, except after a yes to payments or payroll.
 */
import { namesPrice } from "#common/guards/approvals/sums.ts";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { oneLine } from "#common/text/one-line.ts";
import { shorten } from "#common/text/shorten.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { askOwner } from "../ask-owner.ts";
import { describeStep } from "../describe-step.ts";
import { wrongAccountOf } from "../guards/account-guard.ts";
import { isPayrollAddress, payrollWaits } from "../guards/payroll-guard.ts";
import { typedIn } from "../second-look/steps-done.ts";
import { mayGoOn, moreToAsk, reasonToAsk, tellDenied, tellUnasked } from "../second-look/look-at-step.ts";
import { changedSinceLook } from "../second-look/place-now.ts";
import type { SecondLook } from "../second-look/second-look.ts";
import { noteSeenEntries } from "../unseen-entries.ts";
import { isDeletion, isOpening, keepAllowed, nameOf } from "./allowed-requests.ts";
import { emptyPasswords } from "./empty-passwords.ts";
import { letterIn } from "./letter-in.ts";
import { deniedIn, isDeniedForGood, noteDenied } from "./owners-answers.ts";
import { placesOf, type PressSoFar } from "./press-so-far.ts";

const longestPlace = 120;

/** Whether what a look has seen may leave: as it was found to be asked for, or because the owner lets it go. `lookAgain`: at the page as it is by then. */
export async function mayLeave(press: PressSoFar, deeds: readonly HeldRequest[], look: SecondLook | null, lookAgain: () => Promise<SecondLook | null>): Promise<boolean> {
  const { step: { agent, action, task }, facts } = press;
  // Requests marked isByItself are left out of the named places, unless there are no others.
  const ofPress = deeds.filter(({ isByItself }) => !isByItself);
  const places = placesOf(ofPress.length > 0 ? ofPress : deeds);
  if (facts.executionMode === "plan") {
    press.leftOutInPlan = places;
    return false;
  }
  const wasDenied = deniedIn(task).length > 0 && deeds.some(({ wasRefused, isForOther }) => wasRefused && !isForOther);
  const paysPeople = facts.asksAboutPayroll && deeds.some(({ url }) => isPayrollAddress(url));
  // Each question names the account.
  const isWrongAccount = !(press.hasAsked && !press.isDenied) && wrongAccountOf(action, facts) !== "";
  // A favourable look is enough only without an earlier no, payroll or a wrong account. The
  // account stops counting once a question in this press was answered with yes, as hasAsked is
  // then set and isDenied is not.
  if (mayGoOn(look) && !wasDenied && !paysPeople && !isWrongAccount) {
    keepSent(press, deeds, { isFound: true });
    return true;
  }
  // One such request among the deeds is enough to get past both exits below, so a question can
  // still follow a no or the end of the press.
  const isOwnerThere = deeds.some((deed) => deed.isOwnerThere);
  if (press.isDenied && !isOwnerThere) return false;
  if (press.isOver && !isOwnerThere) {
    // The owner finds it in the log.
    agent.logActivity(action.tool, `Held back what the page wanted to send later, to ${places}`, { status: "blocked" });
    return false;
  }
  if (look?.isDenied) {
    press.deny(` ${tellDenied(look)}`);
    return false;
  }
  const secretOf = deeds.find((deed) => deed.secretOf !== undefined)?.secretOf;
  const reason = mayGoOn(look) ? (paysPeople ? payrollWaits : "") : reasonToAsk(look);
  // A saved secret replaces the look's own reason, even where the look would have let the request
  // go.
  const doubt = secretOf === undefined ? reason : `It holds what you have saved for "${secretOf}", and would go to another site.`;
  const wish = `${wishOf(deeds)} ${places}`;
  const sends = `The page wants to ${wish}.`;
  // It is left, or opens, whatever he says: his answer is only about what it sends meanwhile.
  const deed = factsOfTool(action.tool)?.effect === "reads" ? `Let the page ${wish}` : "";
  const ask = (about: SecondLook | null) => askAboutPress(press, about, { reason: `${wasDenied ? "You have denied this before." : doubt}\n${sends}`.trim(), deed, sends, letter: letterIn(deeds, typedIn(task)) });
  // The page is compared only after a yes; a no ends it without another look.
  const isLetGo = (await ask(look)) && (await stillHolds(press, deeds, look, { ask, lookAgain }));
  // Beside it stands that the button was clicked.
  if (!isLetGo) agent.logActivity(action.tool, `The owner said no: nothing has gone to ${places}`, { status: "denied" });
  if (!isLetGo && secretOf !== undefined) await emptyPasswords(agent);
  press.maySpend ||= isLetGo && look?.pays === true;
  // A yes that covers a payment or payroll isn't kept as allowed, so it can't stand for the same
  // request later.
  if (isLetGo && !look?.pays && !paysPeople) keepSent(press, deeds, { isFound: false });
  return isLetGo;
}

/** While he read his question, the page may have changed what he has said yes to. */
async function stillHolds({ step, facts }: PressSoFar, deeds: readonly HeldRequest[], look: SecondLook | null, { ask, lookAgain }: { ask: (about: SecondLook) => Promise<boolean>; lookAgain: () => Promise<SecondLook | null> }): Promise<boolean> {
  const changed = look ? await changedSinceLook(step, facts, deeds) : [];
  if (!look || changed.length === 0) return true;
  const sums = changed.filter(namesPrice);
  const again = sums.length > 0 ? look : await lookAgain();
  // Changed prices always lead to a new question, which shows only those: with “Total $20” and “3
  // left” changed, he reads just the total. Other changes pass without one if the new look finds
  // the step asked for. If there is no new look, the question rests on the old one.
  return (sums.length === 0 && again?.isAsked === true) || ask({ ...(again ?? look), placeNow: (sums.length > 0 ? sums : changed).join(" · ") });
}

/**
 * The order matters: one deletion among several requests names the whole wish, while saving and
 * opening must hold for all of them. A link opened together with a POST is therefore “send
 * something to”.
 */
function wishOf(deeds: readonly HeldRequest[]): string {
  if (deeds.every(({ method }) => method === "SAVE")) return "save a file of its own on your computer, from";
  if (deeds.some(isDeletion)) return "delete something at";
  return deeds.every(isOpening) ? "open" : "send something to";
}

/** `isFound`: a look has found that it is asked for. The owner's own yes may be an exception. */
function keepSent({ step, facts, seen, sent, found }: PressSoFar, deeds: readonly HeldRequest[], { isFound }: { isFound: boolean }): void {
  keepAllowed(deeds, step, facts);
  noteSeenEntries(step);
  seen.noteSent(deeds, isFound ? [{ action: step.action, facts }, ...found] : []);
  // The key holds no place here, so identical requests share one entry.
  for (const deed of deeds) sent.set(nameOf(deed), deed);
}

export async function askAboutPress(press: PressSoFar, look: SecondLook | null, { reason = "", deed: itsDeed = "", sends = "", letter = "" } = {}): Promise<boolean> {
  const { step, facts } = press;
  press.hasAsked = true;
  const text = describeStep(step.action, facts);
  const deed = look?.deed || itsDeed;
  const asked = [text, sends].filter(Boolean).join("\n");
  const changed = look?.placeNow ? `The page has changed meanwhile. There it now says “${shorten(oneLine(look.placeNow), longestPlace)}”.` : "";
  // What was denied for good isn't asked again, but still takes the path of a no below. The key
  // joins the step's description with what is sent, so the same step with another destination
  // counts as a new question.
  const isLetGo = !isDeniedForGood(step.task, asked) && (await askOwner(step, facts, { text, deed, reason: [changed, reason].filter(Boolean).join("\n"), sends, letter, more: moreToAsk(step, facts) }));
  press.isFound ||= isLetGo;
  if (isLetGo) return true;
  press.deny(tellUnasked(look));
  noteDenied(step.task, asked, deed);
  return false;
}
