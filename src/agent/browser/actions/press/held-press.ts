import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { pause } from "#common/pause.ts";
import { shorten } from "#common/text/shorten.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { whenRead } from "#conversation/reading/unread-messages.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DockedBrowserAgent } from "../../core/contract.ts";
import { webContentsIdOf } from "../../page/script-methods.ts";
import { takeNews } from "../../tabs/agent-news.ts";
import { askOwner } from "../ask-owner.ts";
import { describeStep } from "../describe-step.ts";
import { wrongAccountOf } from "../guards/account-guard.ts";
import { mayActOnArrival } from "../guards/free-by-fact.ts";
import { isPayment } from "../guards/money-guard.ts";
import { inPlanMode } from "../guards/plan-mode-refusal.ts";
import { isPayrollAddress, payrollWaits } from "../guards/payroll-guard.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { tellsNothing } from "../guards/told-words.ts";
import { wantedAddress } from "../guards/wanted-address.ts";
import { pressesButton, pressOf, signIns } from "./press-of-step.ts";
import { typedIn } from "../second-look/deed-of-step.ts";
import { lookAtStep, mayGoOn, reasonToAsk, tellUnasked } from "../second-look/look-at-step.ts";
import type { SecondLook } from "../second-look/second-look.ts";
import { resultOf, type StepResult, type ToolAnswer } from "../step-result.ts";
import { withPage, type ToolStep } from "../tool-step.ts";
import { isAllowed, isDeletion, keepAllowed, textsThatDiffer } from "./allowed-requests.ts";
import { isKnownReading, keepReading } from "./known-readings.ts";
import { noteSentDeed } from "./sent-deeds.ts";
import { setStepAtWork } from "./step-at-work.ts";

/** Whether the studio can keep the page in front from sending anything before somebody has looked at it. */
export function canHoldSending(agent: DockedBrowserAgent): boolean {
  return canHoldPages(agent) && webContentsIdOf(agent.getActiveWebview()) !== null;
}

function canHoldPages({ viewMode }: DockedBrowserAgent): boolean {
  return viewMode !== "chrome" && Boolean(getShellBridge()?.pageHoldSending);
}

/** By page, the last step that was held. */
const presses = new Map<number, HeldPress>();

/** Some pages also send something when they are scrolled or left. */
const othersThatAct = new Set(["press_key", "scroll", "go_back", "close_tab", "harvest_structured_web_data", ...signIns]);

/** The tab in which the first address opens. */
const noPage = 0;

/**
 * Runs a step in a page. Words can't tell in every language what a button does, but what the page sends can: whatever would change something
 * waits until it is clear that the owner has asked for it, or until he lets it go.
 */
export async function runWithSendingHeld(step: ToolStep, facts: StepFacts, run: () => Promise<ToolAnswer>): Promise<StepResult> {
  const { agent, action, signal, task } = step;
  const opens = wantedAddress(action);
  const webContentsId = webContentsIdOf(pageLeftBy(step)) ?? noPage;
  if (!canHoldPages(agent) || (webContentsId === noPage && opens === "")) {
    if (pressesButton(action)) noteSentDeed(task, "perhaps");
    return resultOf(await run());
  }
  const canSend = pressOf(action) !== null || othersThatAct.has(action.tool) || opens !== "";
  // What the owner does himself may send whatever it likes, but for a saved secret that would go elsewhere.
  const isHeld = canSend && (!facts.isOwnersStep || signIns.has(action.tool));
  if (canSend || factsOfTool(action.tool)?.effect === "changes") await presses.get(webContentsId)?.end(signal, isHeld, webContentsId);
  if (!isHeld) return resultOf(await run());
  const press = new HeldPress(facts.isOwnersStep ? { ...step, isApproved: true } : step, facts, webContentsId);
  presses.set(webContentsId, press);
  setStepAtWork(press);
  const result = await press.perform(run);
  // The address may have opened in another tab.
  const shown = webContentsIdOf(agent.getActiveWebview());
  if (opens && shown) presses.set(shown, press);
  return result;
}

function pageLeftBy({ agent, action }: ToolStep): DockedWebviewElement | null {
  const closed = action.tool === "close_tab" ? agent.findTabByQueryOrId(actionText(action, "target", "tabId", "url", "query", "text")) : null;
  return closed ? (agent.tabWebviews.get(closed.id) ?? null) : agent.getActiveWebview();
}

/** Tasks in which the owner has kept a page from sending something. */
const deniedIn = new WeakSet<TaskFacts>();

/** What one press sends comes one within this time after the other, and gets one look. */
const togetherMs = 150;
const longestTogetherMs = 1000;
/** Some pages never stop sending. */
const mostRounds = 3;

const denied = "User denied permission to send this, so it has not happened.";
const afterDenial = "The page may show it as done all the same: it can keep it, and send it as soon as the user works there himself. Tell him so, and ask how he would like to proceed.";

/** One press in a page, with all that the page sends because of it. */
class HeldPress {
  readonly #step: ToolStep;
  readonly #facts: StepFacts;
  readonly #webContentsId: number;
  readonly #shell = getShellBridge();
  readonly #ended = new AbortController();
  /** The look at what the page sends just now, and the owner's answer. */
  #judging: Promise<void> | null = null;
  #hasJudged = false;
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

  constructor(step: ToolStep, facts: StepFacts, webContentsId: number) {
    this.#step = step;
    this.#facts = facts;
    this.#webContentsId = webContentsId;
  }

  async perform(run: () => Promise<ToolAnswer>): Promise<StepResult> {
    const held = await this.#hold(true);
    let canWatch = true;
    // Without its page or its host there is nothing left to watch. And what nobody has looked at doesn't leave.
    this.#watch().catch(() => void (canWatch = false));
    let result: StepResult | undefined;
    let isLate = false;
    try {
      if (held?.hasSocket) await this.#lookBeforePress();
      if (!this.#isDenied) result = resultOf(await run());
      // The page goes on only with the answer, and may then send more for the same press. The step may have read it meanwhile.
      const hasJudged = () => this.#judging !== null || this.#hasJudged;
      for (let rounds = 0; hasJudged() && rounds < mostRounds; rounds++) {
        await this.#judging;
        this.#hasJudged = false;
        isLate = true;
        if (!this.#isDenied) await this.#step.agent.waitForNetworkAndDomIdle();
      }
      // The step's end would break this look off, and nobody would answer the page any more.
      await this.#judging;
      this.#isOver = true;
    } finally {
      // Many a page talks to its server all the time, also after a no.
      const isWatched = this.#isOver && canWatch;
      // A step that was stopped may get here only after the next has begun.
      if (!this.#ended.signal.aborted) await this.#hold(false, isWatched).catch(() => {});
      if (!isWatched) this.#ended.abort();
    }
    return this.#resultFrom(result, isLate);
  }

  /**
   * To be called before the next step. What is being looked at, such as a draft that the page saves a little later, still gets its answer. Any
   * other would speak for what the next step sends. The next press holds the page on. `webContentsId`: the page of the next step. Where that is one
   * which this step has opened beside its own, its own is watched on.
   */
  async end(signal: AbortSignal, staysHeld: boolean, webContentsId = this.#webContentsId): Promise<void> {
    await this.#judging?.catch(() => {});
    if (!this.#ended.signal.aborted && !staysHeld) await this.#shell?.pageHoldSending?.({ webContentsId, isHeld: false }).catch(() => {});
    if (webContentsId === this.#webContentsId) this.#ended.abort();
    signal.throwIfAborted();
  }

  async awaitAnswers(): Promise<void> {
    await pause(togetherMs);
    while (this.#judging) await this.#judging.catch(() => {});
  }

  async #hold(isHeld: boolean, isWatched = false): Promise<{ hasSocket: boolean } | undefined> {
    const { action, task } = this.#step;
    // What stood in the owner's words is no secret.
    const typed = isHeld ? typedIn(task).filter((text) => !tellsNothing(text, "", this.#facts)) : [];
    const opens = wantedAddress(action);
    const holdsLoading = isHeld && mayActOnArrival(opens || this.#facts.element.address, this.#facts);
    return this.#shell?.pageHoldSending?.({ webContentsId: this.#webContentsId, isHeld, isWatched, opens, typed, ...(holdsLoading && { holdsLoading }) });
  }

  /** What goes through some sockets can't wait, so the press has to. */
  async #lookBeforePress(): Promise<void> {
    const { agent, action, signal, task, isApproved } = this.#step;
    const isPress = pressOf(action) !== null || action.tool === "press_key";
    if (!isPress || this.#facts.element.use === "link" || this.#facts.testsOwnApp) return;
    if (!isApproved) {
      const look = await lookAtStep(this.#step, this.#facts);
      if (!mayGoOn(look)) await this.#ask(reasonToAsk(look, this.#step, this.#facts), look);
      else if (wrongAccountOf(action, this.#facts)) await this.#ask("", look);
      await agent.waitIfUserInControl(signal);
      await this.#isStillWanted();
      signal.throwIfAborted();
    }
    if (!this.#isDenied) noteSentDeed(task, "perhaps");
  }

  async #watch(): Promise<void> {
    let coming = this.#next();
    for (let requests = await coming; requests; requests = await coming) {
      const unknown = await this.#letGoKnown(requests);
      coming = this.#next();
      if (unknown.length === 0) continue;
      const collect = async () => {
        const latest = performance.now() + longestTogetherMs;
        const findMore = () => Promise.race([coming, new Promise<null>((done) => setTimeout(done, togetherMs, null))]);
        for (let more = await findMore(); more; more = performance.now() < latest ? await findMore() : null) {
          coming = this.#next();
          unknown.push(...(await this.#letGoKnown(more)));
        }
        await this.#judge(unknown);
      };
      this.#judging = collect().finally(() => {
        this.#judging = null;
        this.#hasJudged = true;
      });
      await this.#judging;
    }
  }

  async #next(): Promise<readonly HeldRequest[] | null> {
    return (!this.#ended.signal.aborted && (await this.#shell?.pageNextSending?.({ webContentsId: this.#webContentsId }))) || null;
  }

  async #answer(requests: readonly HeldRequest[], isLetGo: boolean): Promise<void> {
    if (requests.length === 0 || this.#ended.signal.aborted) return;
    await this.#shell?.pageAnswerSending?.({ webContentsId: this.#webContentsId, isAllowed: isLetGo, ids: requests.map(({ id }) => id) });
  }

  /** Gives back what somebody has to look at. */
  async #letGoKnown(requests: readonly HeldRequest[]): Promise<HeldRequest[]> {
    const isKnown = (request: HeldRequest) => isAllowed(request, this.#step, this.#facts);
    // A page may try again with each step. Only a press may mean it anew, or an address that leads there.
    const isMeant = ({ cause }: HeldRequest) => cause === "redirect" || pressOf(this.#step.action) !== null;
    const staysBack = (request: HeldRequest) => request.wasRefused && (this.#isDenied || this.#isOver || !isMeant(request));
    const known = requests.filter(isKnown);
    if (known.some((request) => this.#mayChange(request))) noteSentDeed(this.#step.task);
    await this.#answer(known, true);
    await this.#answer(requests.filter(staysBack), false);
    return requests.filter((request) => !isKnown(request) && !staysBack(request));
  }

  /** Also where nobody has to look at it, as at what the owner has approved. */
  #mayChange(request: HeldRequest): boolean {
    return request.method !== "GET" && !signIns.has(this.#step.action.tool) && !isKnownReading(request, textsThatDiffer(this.#step, this.#facts));
  }

  async #judge(requests: readonly HeldRequest[]): Promise<void> {
    const { signal } = this.#step;
    // Where a saved secret would go elsewhere, only the owner may say yes. The step's own signal ends with it.
    const look = requests.some(({ secretOf }) => secretOf !== undefined) ? null : await lookAtStep(this.#step, this.#facts, { sending: requests, signal: this.#isOver ? this.#ended.signal : signal });
    const isReading = (_: HeldRequest, index: number) => look?.reads.includes(index + 1) === true;
    const readings = requests.filter((request, index) => isReading(request, index) && !isDeletion(request));
    for (const request of readings) keepReading(request, textsThatDiffer(this.#step, this.#facts));
    await this.#answer(readings, true);
    const deeds = requests.filter((request) => !readings.includes(request));
    if (deeds.length === 0) return;
    const pays = look !== null && (look.pays || (!this.#maySpend && isPayment(this.#step.action, this.#facts, deeds)));
    const mayLeave = (await this.#mayLeave(deeds, look && { ...look, pays })) && (await this.#isStillWanted());
    if (mayLeave) noteSentDeed(this.#step.task);
    await this.#answer(deeds, mayLeave);
    // What was to go through a socket is gone only with its page, which the host loads anew.
    if (!mayLeave && deeds.some(({ method }) => method === "SEND")) await this.#step.agent.waitForNetworkAndDomIdle();
  }

  /** He may have written something since the look began, and have stopped the step with it. */
  async #isStillWanted(): Promise<boolean> {
    const { signal, task } = this.#step;
    if (!this.#facts.isOwnersStep) await whenRead(task.sessionId);
    return !(this.#isOver ? this.#ended.signal : signal).aborted;
  }

  async #mayLeave(deeds: readonly HeldRequest[], look: SecondLook | null): Promise<boolean> {
    const { agent, action, task } = this.#step;
    const places = escapeOutsideText([...new Set(deeds.map(placeOf))].join(", "));
    if (this.#facts.executionMode === "plan") {
      this.#leftOutInPlan = places;
      return false;
    }
    const wasDenied = deniedIn.has(task) && deeds.some(({ wasRefused }) => wasRefused);
    const paysPeople = this.#facts.asksAboutPayroll && deeds.some(({ url }) => isPayrollAddress(url));
    // Each question names the account.
    const hasAgreed = this.#hasAsked && !this.#isDenied;
    const isWrongAccount = !hasAgreed && wrongAccountOf(action, this.#facts) !== "";
    if (mayGoOn(look) && !wasDenied && !paysPeople && !isWrongAccount) {
      keepAllowed(deeds, this.#step, this.#facts);
      return true;
    }
    if (this.#isDenied) return false;
    if (this.#isOver) {
      // The owner finds it in the log.
      agent.logActivity(action.tool, `Held back what the page wanted to send later, to ${places}`, { status: "blocked" });
      return false;
    }
    const wish = deeds.some(isDeletion) ? "delete something at" : "send something to";
    const secretOf = deeds.find((deed) => deed.secretOf !== undefined)?.secretOf;
    const reason = mayGoOn(look) ? (paysPeople ? payrollWaits : "") : reasonToAsk(look, this.#step, this.#facts);
    const doubt = secretOf === undefined ? reason : `It holds what you have saved for "${secretOf}", and would go to another site.`;
    const sends = `The page wants to ${wish} ${places}.`;
    const isLetGo = await this.#ask(`${wasDenied ? "You have denied this before." : doubt}\n${sends}`.trim(), look, sends);
    this.#maySpend ||= isLetGo && look?.pays === true;
    if (isLetGo && !look?.pays && !paysPeople) keepAllowed(deeds, this.#step, this.#facts);
    return isLetGo;
  }

  async #ask(reason: string, look: SecondLook | null, sends = ""): Promise<boolean> {
    this.#hasAsked = true;
    const isLetGo = await askOwner(this.#step, this.#facts, { text: describeStep(this.#step.action, this.#facts), deed: look?.deed ?? "", reason, sends });
    this.#isDenied ||= !isLetGo;
    if (!isLetGo) {
      deniedIn.add(this.#step.task);
      this.#afterNo = tellUnasked(look);
    }
    return isLetGo;
  }

  async #resultFrom(result: StepResult | undefined, isLate: boolean): Promise<StepResult> {
    const { agent, action } = this.#step;
    if (this.#isDenied) {
      return { outcome: "denied", text: await this.#readAgain(result, `${denied}${this.#afterNo} ${afterDenial}`) };
    }
    if (this.#leftOutInPlan) {
      return { outcome: "refused", text: await this.#readAgain(result, inPlanMode(`what the page wanted to send to ${this.#leftOutInPlan} was held back`)) };
    }
    // What it has gathered stands nowhere else.
    if (result && action.tool === "harvest_structured_web_data") return result;
    if (result && !this.#hasAsked) {
      if (!isLate || result.outcome !== "done" || pressOf(action) === null) return result;
      return { ...result, text: await this.#readAgain(result, "✅ Done. See below what came of it.") };
    }
    await agent.waitForNetworkAndDomIdle();
    return { outcome: "done", text: await this.#readAgain(result, "✅ The user let the page send it. See below what came of it.") };
  }

  /** What the step has read before the answer is out of date, and the model won't get to see it. What has happened beside the page still holds. */
  async #readAgain(result: StepResult | undefined, said: string): Promise<string> {
    const { agent } = this.#step;
    agent.forgetVisibleText();
    const text = await withPage(this.#step, said);
    return [...(result?.news ?? []), ...takeNews(agent), text].join("\n");
  }
}

function placeOf({ url }: HeldRequest): string {
  const { host = "", pathname = "" } = URL.parse(url) ?? {};
  return shorten(host + pathname, 120);
}
