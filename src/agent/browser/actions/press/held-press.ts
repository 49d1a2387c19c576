import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { pause } from "#common/pause.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { mayActOnArrival } from "../guards/free-address.ts";
import { mayHoldOwnersText } from "../guards/step-facts.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { tellsNothing } from "../guards/told-words.ts";
import { wantedAddress } from "../guards/wanted-address.ts";
import { noteLeftPage } from "../second-look/left-pages.ts";
import { typedIn } from "../second-look/steps-done.ts";
import { resultOf, type StepResult, type ToolAnswer } from "../step-result.ts";
import type { ToolStep } from "../tool-step.ts";
import { isOpening } from "./allowed-requests.ts";
import { canHoldPages, pageInFront, pageLeftBy } from "./can-hold.ts";
import { PressJudge, type PressHooks } from "./press-judge.ts";
import { harvests, pressesButton, pressOf, signIns } from "./press-of-step.ts";
import { resultOfPress } from "./result-of-press.ts";
import { noteSentDeed } from "./sent-deeds.ts";
import { setStepAtWork } from "./step-at-work.ts";

/** What one looks for is shorter. A note of the owner's own words is no other site's affair: some count what is written with the text. */
const fewestOfNote = 6;

/** By page, the last step that was held. */
const presses = new Map<number, HeldPress>();

/** Some pages also send something when they are scrolled or left. */
const othersThatAct = new Set(["press_key", "scroll", "go_back", "close_tab", "watch_video", ...harvests, ...signIns]);

/** The tab in which the first address opens. */
const noPage = 0;

/**
 * Runs a step in a page. Words can't tell in every language what a button does, but what the page sends can: whatever would change something
 * waits until it is clear that the owner has asked for it, or until he lets it go.
 */
export async function runWithSendingHeld(step: ToolStep, facts: StepFacts, run: (step: ToolStep) => Promise<ToolAnswer>): Promise<StepResult> {
  const { agent, action, signal, task } = step;
  const opens = addressOpenedBy(action);
  const webContentsId = pageLeftBy(step) ?? noPage;
  if (!canHoldPages() || (webContentsId === noPage && opens === "")) {
    if (pressesButton(action)) noteSentDeed(task, "perhaps");
    return resultOf(await run(step));
  }
  const canSend = pressOf(action) !== null || othersThatAct.has(action.tool) || opens !== "";
  // What the owner does himself may send whatever it likes, but for a saved secret that would go elsewhere.
  const isHeld = canSend && (!facts.isOwnersStep || signIns.has(action.tool));
  if (canSend || factsOfTool(action.tool)?.effect === "changes") await presses.get(webContentsId)?.end(signal, isHeld, webContentsId);
  if (!isHeld) return resultOf(await run(step));
  noteLeftPage(task, facts);
  const press = new HeldPress(facts.isOwnersStep ? { ...step, isApproved: true } : step, facts, webContentsId);
  presses.set(webContentsId, press);
  setStepAtWork(press);
  const result = await press.perform((hooks) => run({ ...step, ...hooks }));
  // The address may have opened in another tab.
  const shown = pageInFront(agent);
  if (opens && shown) presses.set(shown, press);
  return result;
}

/** Also that of a tab which sleeps: it was judged when it was opened, but its site may lead elsewhere by now. */
function addressOpenedBy(action: ToolStep["action"]): string {
  return wantedAddress(action) || actionText(action, "addressAsleep");
}

/** What one press sends comes one within this time after the other, and gets one look. */
const togetherMs = 150;
const longestTogetherMs = 1000;
/** A page has hardly got an answer by then. */
const freshMs = 300;
/** From an answer to the next question. */
const betweenMs = 60;
const longestAnswersMs = 8000;
/** Some pages never stop sending. */
const mostRounds = 6;

/** One press in a page, with all that the page sends because of it. */
class HeldPress {
  readonly #step: ToolStep;
  readonly #facts: StepFacts;
  readonly #webContentsId: number;
  readonly #judge: PressJudge;
  readonly #shell = getShellBridge();
  readonly #ended = new AbortController();
  /** The look at what the page sends just now, and the owner's answer. */
  #judging: Promise<void> | null = null;
  #hasJudged = false;
  /** When the page was last let fetch what needed no look. */
  #fetchedAt = -Infinity;

  constructor(step: ToolStep, facts: StepFacts, webContentsId: number) {
    this.#step = step;
    this.#facts = facts;
    this.#webContentsId = webContentsId;
    this.#judge = new PressJudge(step, facts, (requests, isLetGo) => this.#answer(requests, isLetGo));
  }

  async perform(run: (hooks: PressHooks) => Promise<ToolAnswer>): Promise<StepResult> {
    const startedAt = Date.now();
    const held = await this.#hold(true);
    let canWatch = true;
    // Without its page or its host there is nothing left to watch. And what nobody has looked at doesn't leave.
    this.#watch().catch(() => void (canWatch = false));
    let result: StepResult | undefined;
    let isLate = false;
    let isOver = false;
    try {
      if (held?.hasSocket || held?.hasOnlyCopy) await this.#judge.lookBeforePress();
      if (!this.#judge.isDenied) result = resultOf(await run(this.#judge.hooks));
      // The page goes on only with the answer, and may then send more for the same press. The step may have read it meanwhile.
      const hasJudged = () => this.#judging !== null || this.#hasJudged;
      for (let rounds = 0; hasJudged() && rounds < mostRounds; rounds++) {
        await this.#judging;
        this.#hasJudged = false;
        isLate = true;
        if (!this.#judge.isDenied) await this.#step.agent.waitForNetworkAndDomIdle();
      }
      // It was read before the page could show what it has only just asked for. Some ask one thing after the other.
      const latest = performance.now() + longestAnswersMs;
      while (performance.now() < latest && !this.#judge.isDenied && (await this.#isFetching(isLate))) {
        isLate = true;
        await this.#step.agent.waitForNetworkAndDomIdle();
      }
      // The step's end would break this look off, and nobody would answer the page any more.
      await this.#judging;
      this.#judge.endStep(this.#ended.signal);
      isOver = true;
    } finally {
      // Many a page talks to its server all the time, also after a no.
      const isWatched = isOver && canWatch;
      // A step that was stopped may get here only after the next has begun.
      if (!this.#ended.signal.aborted) await this.#hold(false, isWatched).catch(() => {});
      if (!isWatched) this.#ended.abort();
    }
    return resultOfPress(this.#step, { result, judge: this.#judge, startedAt, isLate, hasGoneOn: this.#hasJudged, isWaiting: () => this.#judging !== null });
  }

  /**
   * To be called before the next step. What is being looked at, such as a draft that the page saves a little later, still gets its answer. Any
   * other would speak for what the next step sends. The next press holds the page on. `webContentsId`: the page of the next step. Where that is one
   * which this step has opened beside its own, its own is watched on.
   */
  async end(signal: AbortSignal, staysHeld: boolean, webContentsId = this.#webContentsId): Promise<void> {
    const isWatched = !this.#ended.signal.aborted;
    // He may leave such a question unanswered, and nobody waits for it.
    if (this.#judging && this.#judge.isAskingLate) this.#ended.abort();
    await this.#judging?.catch(() => {});
    if (isWatched && !staysHeld) await this.#shell?.pageHoldSending?.({ webContentsId, isHeld: false }).catch(() => {});
    if (webContentsId === this.#webContentsId) this.#ended.abort();
    signal.throwIfAborted();
  }

  async awaitAnswers(): Promise<void> {
    await pause(togetherMs);
    while (this.#judging) await this.#judging.catch(() => {});
  }

  async #isFetching(hasWaited: boolean): Promise<boolean> {
    if (!hasWaited && performance.now() - this.#fetchedAt < freshMs) return true;
    if (this.#fetchedAt === -Infinity || this.#webContentsId <= noPage) return false;
    const network = await this.#shell?.browserWaitNetworkIdle?.({ webContentsId: this.#webContentsId, timeoutMs: betweenMs * 2, quietWindowMs: betweenMs }).catch(() => null);
    return network?.idle === false;
  }

  async #hold(isHeld: boolean, isWatched = false): Promise<{ hasSocket: boolean; hasOnlyCopy?: boolean } | undefined> {
    const { action, task } = this.#step;
    // What stood in the owner's words is no secret.
    const typed = isHeld ? typedIn(task).filter((text) => wordsIn(text).length >= fewestOfNote || !tellsNothing(text, "", this.#facts)) : [];
    const hasWriting = isHeld && (typedIn(task).length > 0 || mayHoldOwnersText(this.#step.agent));
    const opens = addressOpenedBy(action);
    const isOwnersAddress = action.tool === "switch_tab" && action.isOwnersAddress === true;
    const holdsLoading = isHeld && (signIns.has(action.tool) || mayActOnArrival(wantedAddress(action) || this.#facts.element.address, this.#facts));
    return this.#shell?.pageHoldSending?.({ webContentsId: this.#webContentsId, isHeld, isWatched, isPress: isHeld && this.#judge.isPress, opens, typed, ...(isOwnersAddress && { isOwnersAddress }), ...(hasWriting && { hasWriting }), ...(holdsLoading && { holdsLoading }), ...(isHeld && { accounts: [...(this.#facts.knownAt ?? [])] }) });
  }

  async #watch(): Promise<void> {
    let coming = this.#next();
    for (let requests = await coming; requests; requests = await coming) {
      const unknown = await this.#judge.letGoKnown(requests);
      if (requests.some((request) => !isOpening(request) && !request.isByItself && !unknown.includes(request))) this.#fetchedAt = performance.now();
      coming = this.#next();
      if (unknown.length === 0) continue;
      const collect = async () => {
        const latest = performance.now() + longestTogetherMs;
        const findMore = () => Promise.race([coming, new Promise<null>((done) => setTimeout(done, togetherMs, null))]);
        for (let more = await findMore(); more; more = performance.now() < latest ? await findMore() : null) {
          coming = this.#next();
          unknown.push(...(await this.#judge.letGoKnown(more)));
        }
        await this.#judge.judge(unknown);
      };
      this.#judging = collect().finally(() => {
        this.#judging = null;
        this.#hasJudged = true;
      });
      await this.#judging;
    }
  }

  async #next(): Promise<readonly HeldRequest[] | null> {
    const requests = !this.#ended.signal.aborted && (await this.#shell?.pageNextSending?.({ webContentsId: this.#webContentsId }));
    return requests || null;
  }

  async #answer(requests: readonly HeldRequest[], isLetGo: boolean): Promise<void> {
    if (requests.length === 0 || this.#ended.signal.aborted) return;
    await this.#shell?.pageAnswerSending?.({ webContentsId: this.#webContentsId, isAllowed: isLetGo, ids: requests.map(({ id }) => id) });
  }
}
