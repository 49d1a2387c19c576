import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { shorten } from "#common/text/shorten.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { whenRead } from "#conversation/reading/unread-messages.ts";
import { askOwner } from "../ask-owner.ts";
import { describeStep } from "../describe-step.ts";
import { wrongAccountOf } from "../guards/account-guard.ts";
import { isGravePress } from "../guards/element-guards.ts";
import { isPayment } from "../guards/money-guard.ts";
import { isPayrollAddress, payrollWaits } from "../guards/payroll-guard.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { isFoundAsked } from "../judge-step.ts";
import { entriesAfter } from "../next-entries.ts";
import { keepFound, type Entry } from "../second-look/found-entries.ts";
import { typedIn } from "../second-look/deed-of-step.ts";
import { lookAtStep, mayGoOn, moreToAsk, reasonToAsk, tellDenied, tellUnasked } from "../second-look/look-at-step.ts";
import type { SecondLook } from "../second-look/second-look.ts";
import type { ToolStep } from "../tool-step.ts";
import { isAllowed, isDeletion, keepAllowed, nameOf, textsThatDiffer } from "./allowed-requests.ts";
import { emptyPasswords } from "./empty-passwords.ts";
import { notePlace } from "./counting-places.ts";
import { deniedIn, isDeniedForGood, noteDenied } from "./owners-answers.ts";
import { isKnownReading, keepReading } from "./known-readings.ts";
import { doneBefore, nameOfDeed, noteDone } from "./done-before.ts";
import { letterIn } from "./letter-in.ts";
import { opensFirst, pressesButton, pressOf, signIns } from "./press-of-step.ts";
import { partsOf, recordsIn } from "./request-parts.ts";
import { seenPressOf } from "./seen-press.ts";
import { noteSentDeed } from "./sent-deeds.ts";
import { isPlainFetch } from "./shown-fetches.ts";
import { holdsUnseen, noteSeen } from "./unseen-texts.ts";

/** Lets some of what waits go, or stops it. */
type Answer = (requests: readonly HeldRequest[], isLetGo: boolean) => Promise<void>;

/** Decides about all that a page sends because of one press. */
export class PressJudge {
  readonly #step: ToolStep;
  readonly #facts: StepFacts;
  readonly #answer: Answer;
  readonly #seen: ReturnType<typeof seenPressOf>;
  /** Ends when nobody is there any more to hear the answer. */
  #signal: AbortSignal;
  /** The step is over: nobody can be asked any more. */
  #isOver = false;
  #hasAsked = false;
  /** The owner has agreed to pay with this press, which may take the page several requests. */
  #maySpend = false;
  /** One no is enough for a page that tries again. */
  #isDenied = false;
  /** What the model hears with it. */
  #afterNo = "";
  #leftOutInPlan = "";
  /** What the same reply does next, as far as a look has found that it is asked for. */
  #found: readonly Entry[] = [];
  /** A look has seen what the page sends, and found that the owner wants this press; or he has said so himself. */
  #isFound = false;
  /** By their places, the sockets that the page has opened since. */
  readonly #sockets = new Set<string>();
  /** What was let go. A page whose patience is at an end sends the same again. */
  readonly #sent = new Map<string, HeldRequest>();

  constructor(step: ToolStep, facts: StepFacts, answer: Answer) {
    this.#step = step;
    this.#facts = facts;
    this.#answer = answer;
    this.#signal = step.signal;
    this.#seen = seenPressOf(step, facts);
  }

  get hasAsked(): boolean {
    return this.#hasAsked;
  }

  get isDenied(): boolean {
    return this.#isDenied;
  }

  get leftOutInPlan(): string {
    return this.#leftOutInPlan;
  }

  /** What the model hears of a no. */
  get afterNo(): string {
    const sent = [...this.#sent.values()].filter(({ method }) => method !== "GET");
    return `${this.#afterNo}${sent.length > 0 ? ` Before that, the page had sent something to ${placesOf(sent)}: what it has begun may be unfinished.` : ""}`;
  }

  /** From now on, what comes later is judged without the owner. */
  endStep(signal: AbortSignal): void {
    this.#isOver = true;
    this.#signal = signal;
  }

  /** What goes through some sockets can't wait, so the press has to. */
  async lookBeforePress(): Promise<void> {
    const { agent, action, signal, task, isApproved } = this.#step;
    const isPress = pressOf(action) !== null || action.tool === "press_key";
    if (!isPress || this.#facts.element.use === "link" || this.#facts.testsOwnApp) return;
    if (!isApproved && !this.#seen.isSeen) {
      const look = await lookAtStep(this.#step, this.#facts);
      if (!mayGoOn(look)) await this.#ask(look, { reason: reasonToAsk(look) });
      else {
        this.#seen.noteSteps([{ action, facts: this.#facts }]);
        if (wrongAccountOf(action, this.#facts)) await this.#ask(look);
      }
      await agent.waitIfUserInControl(signal);
      await this.#isStillWanted();
      signal.throwIfAborted();
    }
    if (!this.#isDenied) noteSentDeed(task, "perhaps");
  }

  /** Gives back what somebody has to look at. */
  async letGoKnown(requests: readonly HeldRequest[]): Promise<HeldRequest[]> {
    // A page may try again with each step. Only a press may mean it anew, or an address that leads there.
    const isMeant = ({ cause }: HeldRequest) => cause === "redirect" || pressOf(this.#step.action) !== null;
    const staysBack = (request: HeldRequest) => request.wasRefused && (this.#isDenied || this.#isOver || !isMeant(request));
    const known = requests.filter((request) => isAllowed(request, this.#step, this.#facts, this.#doneBefore(request) !== "") || this.#goesOn(request));
    const deeds = known.filter((request) => this.#mayChange(request));
    if (deeds.length > 0) this.#noteDone(deeds);
    await this.#answer(known, true);
    const rest = requests.filter((request) => !known.includes(request));
    await this.#answer(rest.filter(staysBack), false);
    return rest.filter((request) => !staysBack(request));
  }

  async judge(all: readonly HeldRequest[]): Promise<void> {
    // What came first may have set the rest free meanwhile.
    const requests = await this.letGoKnown(all);
    const each = [...new Map(requests.map((request) => [nameOf(request), request])).values()];
    const answer = (some: readonly HeldRequest[], isLetGo: boolean) => this.#answer(requests.filter((request) => some.some((one) => nameOf(one) === nameOf(request))), isLetGo);
    if (each.length === 0) return;
    // Where a saved secret would go elsewhere, only the owner may say yes.
    const look = each.some(({ secretOf }) => secretOf !== undefined) ? null : await this.#lookAt(each);
    const isIn = (numbers: readonly number[] | undefined, request: HeldRequest) => numbers?.includes(each.indexOf(request) + 1) === true && !isDeletion(request);
    const readings = each.filter((request) => isIn(look?.reads, request));
    this.#isFound ||= mayGoOn(look);
    if (mayGoOn(look)) noteSeen(this.#step.task, each);
    for (const request of readings) keepReading(request, textsThatDiffer(this.#step, this.#facts));
    for (const request of look ? each : []) notePlace(request, readings.includes(request) && isIn(look?.counts, request));
    await answer(readings, true);
    const deeds = each.filter((request) => !readings.includes(request));
    if (deeds.length === 0) return;
    const pays = look !== null && (look.pays || (!this.#maySpend && isPayment(this.#step.action, this.#facts, deeds)));
    const mayLeave = (await this.#mayLeave(deeds, look && { ...look, pays })) && (await this.#isStillWanted());
    if (mayLeave) this.#noteDone(deeds);
    // A no to the press is none to what the page would have sent without it.
    const ofPage = mayLeave || this.#leftOutInPlan ? [] : deeds.filter(({ isByItself }) => isByItself);
    const refused = ofPage.length < deeds.length ? deeds.filter((deed) => !ofPage.includes(deed)) : deeds;
    await answer(refused, mayLeave);
    if (refused.length < deeds.length) await this.judge(requests.filter((request) => ofPage.some((one) => nameOf(one) === nameOf(request))));
    // What was to go through a socket is gone only with its page, which the host loads anew.
    if (!mayLeave && deeds.some(({ method }) => method === "SEND")) await this.#step.agent.waitForNetworkAndDomIdle();
  }

  #noteDone(deeds: readonly HeldRequest[]): void {
    const { task } = this.#step;
    noteSentDeed(task, "yes", deeds);
    noteDone(task, this, deeds.filter(({ isByItself }) => !isByItself).map(nameOfDeed), this.#facts.currentUrl);
  }

  /** How often earlier presses have sent the same. What only replaces the record that its address names may do so again. */
  #doneBefore(request: HeldRequest): string {
    const replaces = (request.method === "PUT" || request.method === "PATCH") && recordsIn(partsOf(request).path).length > 0;
    const isNew = pressesButton(this.#step.action) && !request.isByItself && !replaces;
    return isNew ? doneBefore(this.#step.task, this, nameOfDeed(request), request.followsSuccess) : "";
  }

  /** Whether it belongs to what was let go, or was judged with the step. */
  #goesOn(request: HeldRequest): boolean {
    const { action } = this.#step;
    if (request.wasRefused || request.secretOf !== undefined || this.#isDenied || this.#facts.executionMode === "plan") return false;
    if (request.followsSuccess && this.#doneBefore(request)) return false;
    if (this.#sent.has(nameOf(request))) return true;
    if (holdsUnseen(this.#step.task, request)) return false;
    if (this.#isFound && isPlainFetch(request)) {
      if (/^wss?:/i.test(request.url)) this.#sockets.add(placeOf(request));
      return true;
    }
    if (this.#doneBefore(request)) return false;
    const paysPeople = this.#facts.asksAboutPayroll && isPayrollAddress(request.url);
    const isWrongAccount = !this.#hasAsked && wrongAccountOf(action, this.#facts) !== "";
    const pays = !this.#maySpend && isPayment(action, this.#facts, [request]);
    // Whoever has just connected says who he is, and what he wants to hear.
    const isGreeting = this.#hasAsked && request.method === "SEND" && this.#sockets.has(placeOf(request));
    if (isGreeting && !paysPeople && !pays && !isDeletion(request)) return true;
    // Whoever has looked at "Delete" beside a name has seen what is lost.
    const mayDelete = () => isGravePress(action, this.#facts) && !opensFirst(this.#facts.element.button) && isFoundAsked(this.#step, this.#facts);
    return !paysPeople && !isWrongAccount && !pays && (!isDeletion(request) || mayDelete()) && this.#seen.takes(request);
  }

  /** Also where nobody has to look at it, as at what the owner has approved. */
  #mayChange(request: HeldRequest): boolean {
    return request.method !== "GET" && !signIns.has(this.#step.action.tool) && !isKnownReading(request, textsThatDiffer(this.#step, this.#facts));
  }

  /** Together with what the same reply does next, if that is one matter. */
  async #lookAt(sending: readonly HeldRequest[]): Promise<SecondLook | null> {
    const { task } = this.#step;
    const lookAt = (entries: readonly Entry[]) => lookAtStep(this.#step, this.#facts, { sending, entries, sentBefore: [...this.#sent.values()], doneBefore: sending.map((request) => this.#doneBefore(request)).find(Boolean), signal: this.#signal });
    const entries = this.#isOver || sending.every(({ method, isByItself }) => method === "GET" || isByItself) ? [] : await entriesAfter(this.#step, { isAtWork: true });
    const look = await lookAt(entries);
    if (!look || entries.length === 0) return look;
    // A page that only reads something says nothing about what comes next.
    const hasDeeds = sending.some((_, index) => !look.reads.includes(index + 1));
    if (mayGoOn(look) && hasDeeds) {
      keepFound(task, entries);
      this.#found = entries;
    }
    return mayGoOn(look) ? look : lookAt([]);
  }

  /** He may have written something since the look began, and have stopped the step with it. */
  async #isStillWanted(): Promise<boolean> {
    if (!this.#facts.isOwnersStep) await whenRead(this.#step.task.sessionId);
    return !this.#signal.aborted;
  }

  async #mayLeave(deeds: readonly HeldRequest[], look: SecondLook | null): Promise<boolean> {
    const { agent, action, task } = this.#step;
    const ofPress = deeds.filter(({ isByItself }) => !isByItself);
    const places = placesOf(ofPress.length > 0 ? ofPress : deeds);
    if (this.#facts.executionMode === "plan") {
      this.#leftOutInPlan = places;
      return false;
    }
    const wasDenied = deniedIn(task).length > 0 && deeds.some(({ wasRefused }) => wasRefused);
    const paysPeople = this.#facts.asksAboutPayroll && deeds.some(({ url }) => isPayrollAddress(url));
    // Each question names the account.
    const isWrongAccount = !(this.#hasAsked && !this.#isDenied) && wrongAccountOf(action, this.#facts) !== "";
    if (mayGoOn(look) && !wasDenied && !paysPeople && !isWrongAccount) {
      this.#keepSent(deeds, { isFound: true });
      return true;
    }
    if (this.#isDenied) return false;
    if (this.#isOver) {
      // The owner finds it in the log.
      agent.logActivity(action.tool, `Held back what the page wanted to send later, to ${places}`, { status: "blocked" });
      return false;
    }
    if (look?.isDenied) {
      this.#isDenied = true;
      this.#afterNo = ` ${tellDenied(look)}`;
      return false;
    }
    const wish = deeds.some(isDeletion) ? "delete something at" : "send something to";
    const secretOf = deeds.find((deed) => deed.secretOf !== undefined)?.secretOf;
    const reason = mayGoOn(look) ? (paysPeople ? payrollWaits : "") : reasonToAsk(look);
    const doubt = secretOf === undefined ? reason : `It holds what you have saved for "${secretOf}", and would go to another site.`;
    const sends = `The page wants to ${wish} ${places}.`;
    const isLetGo = await this.#ask(look, { reason: `${wasDenied ? "You have denied this before." : doubt}\n${sends}`.trim(), sends, letter: letterIn(deeds, typedIn(task)) });
    if (!isLetGo && secretOf !== undefined) await emptyPasswords(agent);
    this.#maySpend ||= isLetGo && look?.pays === true;
    if (isLetGo && !look?.pays && !paysPeople) this.#keepSent(deeds, { isFound: false });
    return isLetGo;
  }

  /** `isFound`: a look has found that it is asked for. The owner's own yes may be an exception. */
  #keepSent(deeds: readonly HeldRequest[], { isFound }: { isFound: boolean }): void {
    keepAllowed(deeds, this.#step, this.#facts);
    this.#seen.noteSent(deeds, isFound ? [{ action: this.#step.action, facts: this.#facts }, ...this.#found] : []);
    for (const deed of deeds) this.#sent.set(nameOf(deed), deed);
  }

  async #ask(look: SecondLook | null, { reason = "", sends = "", letter = "" } = {}): Promise<boolean> {
    const { task, action } = this.#step;
    this.#hasAsked = true;
    const text = describeStep(action, this.#facts);
    const deed = look?.deed ?? "";
    const asked = [text, sends].filter(Boolean).join("\n");
    const isLetGo = !isDeniedForGood(task, asked) && (await askOwner(this.#step, this.#facts, { text, deed, reason, sends, letter, more: moreToAsk(this.#step, this.#facts) }));
    this.#isFound ||= isLetGo;
    if (isLetGo) return true;
    this.#isDenied = true;
    this.#afterNo = tellUnasked(look);
    noteDenied(task, asked, deed);
    return false;
  }
}

function placesOf(requests: readonly HeldRequest[]): string {
  return escapeOutsideText([...new Set(requests.map(placeOf))].join(", "));
}

function placeOf({ url }: HeldRequest): string {
  const { host = "", pathname = "" } = URL.parse(url) ?? {};
  return shorten(host + pathname, 120);
}
