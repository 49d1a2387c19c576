import { namesPrice } from "#common/guards/approvals/sums.ts";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { whenRead } from "#conversation/reading/unread-messages.ts";
import { wrongAccountOf } from "../guards/account-guard.ts";
import { isPayment } from "../guards/money-guard.ts";
import { noteWantedSite } from "../guards/seen-sites.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { wantedAddress } from "../guards/wanted-address.ts";
import { entriesAfter } from "../next-entries.ts";
import { keepFound, type Entry } from "../second-look/found-entries.ts";
import { lookAtStep, mayGoOn, reasonToAsk } from "../second-look/look-at-step.ts";
import { changedSinceLook } from "../second-look/place-now.ts";
import type { SecondLook } from "../second-look/second-look.ts";
import type { ToolStep } from "../tool-step.ts";
import { isDeletion, isOpening, nameOf, textsThatDiffer } from "./allowed-requests.ts";
import { askAboutPress, mayLeave } from "./ask-about-press.ts";
import { noteFetched } from "./last-fetched.ts";
import { notePlace } from "./known-places.ts";
import { isKnownReading, keepReading } from "./known-readings.ts";
import { keepCode } from "./operation-codes.ts";
import { isWorthPicture, pictureAim, picturePress } from "./picture-press.ts";
import { lookAtForm } from "./look-at-form.ts";
import { pressOf, signIns } from "./press-of-step.ts";
import { placeOf, placesOf, PressSoFar } from "./press-so-far.ts";
import { noteSentDeed } from "./sent-deeds.ts";
import { isPlainFetch, keepChoices } from "./shown-fetches.ts";
import { noteSeen } from "./unseen-texts.ts";
import { whoHasJudged } from "./who-has-judged.ts";

/** Lets some of what waits go, or stops it. */
type Answer = (requests: readonly HeldRequest[], isLetGo: boolean) => Promise<void>;

export type PressHooks = Pick<ToolStep, "beforePress" | "mayFillIn">;

const longestLateMs = 6000;

/** Decides about all that a page sends because of one press. */
export class PressJudge {
  readonly #press: PressSoFar;
  readonly #answer: Answer;
  /** Ends when nobody is there any more to hear the answer. */
  #signal: AbortSignal;
  /** The owner is asked though the step is over. */
  #isAskingLate = false;

  constructor(step: ToolStep, facts: StepFacts, answer: Answer) {
    this.#press = new PressSoFar(step, facts);
    this.#answer = answer;
    this.#signal = step.signal;
  }

  get hasAsked(): boolean {
    return this.#press.hasAsked;
  }

  get isDenied(): boolean {
    return this.#press.isDenied;
  }

  get isAskingLate(): boolean {
    return this.#isAskingLate;
  }

  get leftOutInPlan(): string {
    return this.#press.leftOutInPlan;
  }

  /** What the model hears of a no. */
  get afterNo(): string {
    const sent = [...this.#press.sent.values()].filter(({ method }) => method !== "GET");
    return `${this.#press.afterNo}${sent.length > 0 ? ` Before that, the page had sent something to ${placesOf(sent)}: what it has begun may be unfinished.` : ""}`;
  }

  /** From now on, what comes later is judged without the owner, unless he is there. */
  endStep(signal: AbortSignal): void {
    this.#press.isOver = true;
    signal.addEventListener("abort", () => (this.#press.picture = null));
    this.#press.step = { ...this.#press.step, signal };
    this.#signal = signal;
  }

  /** Whether it may do its deed before anything that can wait is sent. */
  get isPress(): boolean {
    const { step: { action }, facts } = this.#press;
    return (pressOf(action) !== null || action.tool === "press_key") && facts.element.use !== "link" && !facts.testsOwnApp;
  }

  /** For the step to call. */
  get hooks(): PressHooks {
    // Most links only open another page: of those, a picture is taken once they do more.
    const needsPicture = isWorthPicture(this.#press) && this.#press.facts.element.use !== "link";
    return { ...(needsPicture && { beforePress: (place) => picturePress(this.#press, place) }), mayFillIn: (form, mayAsk) => lookAtForm(this.#press, form, mayAsk) };
  }

  /** What goes through some sockets can't wait, and what a page only keeps in the browser is never sent: so the press has to wait. */
  async lookBeforePress(): Promise<void> {
    const { step, facts, seen } = this.#press;
    const { agent, action, signal, task, isApproved } = step;
    if (!this.isPress) return;
    if (!isApproved && !seen.isSeen) {
      if (isWorthPicture(this.#press)) await pictureAim(this.#press);
      const look = await lookAtStep(step, facts, { picture: this.#press.picture });
      if (!mayGoOn(look)) await askAboutPress(this.#press, look, { reason: reasonToAsk(look) });
      else {
        seen.noteSteps([{ action, facts }]);
        if (wrongAccountOf(action, facts)) await askAboutPress(this.#press, look);
      }
      await agent.waitIfUserInControl(signal);
      await this.#isStillWanted();
      signal.throwIfAborted();
    }
    if (!this.#press.isDenied) noteSentDeed(task, "perhaps");
  }

  /** Gives back what somebody has to look at. */
  async letGoKnown(requests: readonly HeldRequest[]): Promise<HeldRequest[]> {
    const press = this.#press;
    // A page may try again with each step. Only a press may mean it anew, or an address that leads there.
    const isMeant = ({ cause }: HeldRequest) => cause === "redirect" || pressOf(press.step.action) !== null;
    const staysBack = (request: HeldRequest) => request.wasRefused && !request.isOwnerThere && (press.isDenied || press.isOver || !isMeant(request));
    const known = requests.filter((request) => whoHasJudged(request, press).isFree);
    for (const request of press.isFound ? known.filter(isPlainFetch) : []) {
      if (/^wss?:/i.test(request.url)) press.sockets.add(placeOf(request));
      keepChoices(request, press.step.action, press.facts);
    }
    noteFetched(press.step.task, press.facts, known.filter(({ method }) => method === "GET"));
    const deeds = known.filter((request) => this.#mayChange(request));
    if (deeds.length > 0) press.noteDone(deeds);
    await this.#answer(known, true);
    const rest = requests.filter((request) => !known.includes(request));
    await this.#answer(rest.filter(staysBack), false);
    const unknown = rest.filter((request) => !staysBack(request));
    // A long page takes a moment to be drawn, in which this one may still send more.
    if (unknown.length > 0) void press.picture?.();
    return unknown;
  }

  async judge(all: readonly HeldRequest[]): Promise<void> {
    const press = this.#press;
    const { step, facts } = press;
    // What came first may have set the rest free meanwhile.
    const requests = await this.letGoKnown(all);
    const each = [...new Map(requests.map((request) => [matterOf(request), request])).values()];
    const answer = (some: readonly HeldRequest[], isLetGo: boolean) => this.#answer(requests.filter((request) => some.some((one) => matterOf(one) === matterOf(request))), isLetGo);
    if (each.length === 0) return;
    this.#isAskingLate = press.isOver && each.some(({ isOwnerThere }) => isOwnerThere);
    // Where a saved secret would go elsewhere, only the owner may say yes. And nobody else knows whether he means now what he has denied.
    const isForOwner = each.some(({ secretOf, wasRefused, isOwnerThere }) => secretOf !== undefined || (wasRefused && isOwnerThere));
    const look = isForOwner ? null : await this.#lookUntilSteady(each);
    const isIn = (numbers: readonly number[] | undefined, request: HeldRequest) => numbers?.includes(each.indexOf(request) + 1) === true && !isDeletion(request);
    const readings = each.filter((request) => isIn(look?.reads, request));
    press.isFound ||= mayGoOn(look);
    if (mayGoOn(look)) {
      noteSeen(step.task, each);
      noteWantedSite(step, facts);
    }
    for (const request of readings) {
      keepReading(request, textsThatDiffer(step, facts));
      keepChoices(request, step.action, facts);
      keepCode(request, facts.element.button || facts.element.label, facts.element.address);
    }
    for (const request of look ? each : []) notePlace(request, { reads: readings.includes(request), counts: isIn(look?.counts, request) });
    noteFetched(step.task, facts, readings);
    await answer(readings, true);
    const deeds = each.filter((request) => !readings.includes(request));
    if (deeds.length === 0) return;
    // A bank that the page leads on to belongs to the payment that he has allowed.
    const pays = look !== null && ((look.pays && step.isApproved !== true) || (!press.maySpend && isPayment(step.action, facts, deeds)));
    const isLetGo = (await mayLeave(press, deeds, look && { ...look, pays }, () => this.#lookAt(each))) && (await this.#isStillWanted());
    if (isLetGo) press.noteDone(deeds);
    // A no to the press is none to what the page would have sent without it.
    const ofPage = isLetGo || press.leftOutInPlan ? [] : deeds.filter(({ isByItself }) => isByItself);
    const refused = ofPage.length < deeds.length ? deeds.filter((deed) => !ofPage.includes(deed)) : deeds;
    await answer(refused, isLetGo);
    if (refused.length < deeds.length) await this.judge(requests.filter((request) => ofPage.some((one) => matterOf(one) === matterOf(request))));
    // What was to go through a socket is gone only with its connection. Most pages open another.
    if (!isLetGo && deeds.some(({ method }) => method === "SEND")) await step.agent.waitForNetworkAndDomIdle();
  }

  /** Also where nobody has to look at it, as at what the owner has approved. */
  #mayChange(request: HeldRequest): boolean {
    const { step, facts } = this.#press;
    return request.method !== "GET" && !signIns.has(step.action.tool) && !isKnownReading(request, textsThatDiffer(step, facts));
  }

  /** Once more where the page has replaced meanwhile what it said. If it goes on to name other sums, only the owner can say what he wants. */
  async #lookUntilSteady(sending: readonly HeldRequest[]): Promise<SecondLook | null> {
    const { step, facts } = this.#press;
    const look = await this.#lookAt(sending);
    if (!look || !mayGoOn(look) || look.reads.length === sending.length || (await changedSinceLook(step, facts, sending)).length === 0) return look;
    const again = await this.#lookAt(sending);
    const placeNow = again && mayGoOn(again) ? (await changedSinceLook(step, facts, sending)).filter(namesPrice).join(" · ") : "";
    return again && placeNow ? { ...again, isAsked: false, placeNow } : again;
  }

  /** Together with what the same reply does next, if that is one matter. */
  async #lookAt(sending: readonly HeldRequest[]): Promise<SecondLook | null> {
    const { step, facts, sent, isOver } = this.#press;
    const isMoreThanLink = !isOver && !sending.some(isOpening) && wantedAddress(step.action) === "";
    // A busy computer may have drawn none in time before the press. Now nothing waits for it.
    if (isMoreThanLink && !this.#press.picture && isWorthPicture(this.#press)) await picturePress(this.#press, null, longestLateMs);
    const { picture } = this.#press;
    const doneBefore = sending.map((request) => this.#press.doneBefore(request)).find(Boolean);
    const lookAt = (entries: readonly Entry[]) => lookAtStep(step, facts, { sending, entries, sentBefore: [...sent.values()], doneBefore, picture, signal: this.#signal });
    const entries = isOver || sending.every(({ method, isByItself }) => method === "GET" || isByItself) ? [] : await entriesAfter(step, { isAtWork: true });
    const look = await lookAt(entries);
    if (!look || entries.length === 0) return look;
    // A page that only reads something says nothing about what comes next.
    const hasDeeds = sending.some((_, index) => !look.reads.includes(index + 1));
    if (mayGoOn(look) && hasDeeds) {
      keepFound(step.task, entries);
      this.#press.found = entries;
    }
    return mayGoOn(look) ? look : lookAt([]);
  }

  /** He may have written something since the look began, and have stopped the step with it. */
  async #isStillWanted(): Promise<boolean> {
    const { step, facts } = this.#press;
    if (!facts.isOwnersStep) await whenRead(step.task.sessionId);
    return !this.#signal.aborted;
  }
}

/** Two equal orders at once are two orders. What only fetches something does the same however often it is sent. */
function matterOf(request: HeldRequest): string {
  return request.method === "GET" ? nameOf(request) : String(request.id);
}
