import { hasSameAccounts } from "#common/net/public-site.ts";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { shorten } from "#common/text/shorten.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DockedBrowserAgent } from "../../core/contract.ts";
import { webContentsIdOf } from "../../page/script-methods.ts";
import { askOwner } from "../ask-owner.ts";
import { describeStep } from "../describe-step.ts";
import { pressOf } from "../guards/element-guards.ts";
import { inPlanMode } from "../guards/plan-mode.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { wantedAddress } from "../guards/wanted-address.ts";
import { typedIn } from "../second-look/deed-of-step.ts";
import { lookAtStep, mayGoOn, reasonToAsk } from "../second-look/look-at-step.ts";
import type { SecondLook } from "../second-look/second-look.ts";
import { resultOf, type StepResult, type ToolAnswer } from "../step-result.ts";
import { withPage, type ToolStep } from "../tool-step.ts";
import { isAllowed, isDeletion, keepAllowed } from "./allowed-requests.ts";
import { keepReading } from "./known-readings.ts";

/** Whether the studio can keep the page in front from sending anything before somebody has looked at it. */
export function canHoldSending(agent: DockedBrowserAgent): boolean {
  return agent.viewMode !== "chrome" && Boolean(getShellBridge()?.pageHoldSending) && webContentsIdOf(agent.getActiveWebview()) !== null;
}

/** By page, the last press that was held. */
const presses = new Map<number, HeldPress>();

const signIns = ["login", "vault_auto_login"];

/** Some pages also send something when they are scrolled or left. */
const othersThatAct = new Set(["press_key", "scroll", "go_back", "harvest_structured_web_data", ...signIns]);

/**
 * Runs a step in a page. Words can't tell in every language what a button does, but what the page sends can: whatever would change something
 * waits until it is clear that the owner has asked for it, or until he lets it go.
 */
export async function runWithSendingHeld(step: ToolStep, facts: StepFacts, run: () => Promise<ToolAnswer>): Promise<StepResult> {
  const { agent, action, signal } = step;
  const webContentsId = webContentsIdOf(agent.getActiveWebview());
  if (!facts.holdsSending || !webContentsId) return resultOf(await run());
  const isPress = pressOf(action) !== null || othersThatAct.has(action.tool);
  const isHeld = isPress && !step.isApproved && !facts.isOwnersStep;
  if (isPress || wantedAddress(action) || factsOfTool(action.tool)?.effect === "changes") await presses.get(webContentsId)?.end(signal, isHeld);
  if (!isHeld) return resultOf(await run());
  const press = new HeldPress(step, facts, webContentsId);
  presses.set(webContentsId, press);
  return press.perform(run);
}

/** What one press sends comes within this time, and gets one look. */
const togetherMs = 150;
/** Some pages never stop sending. */
const mostRounds = 3;

/** One press in a page, with all that the page sends because of it. */
class HeldPress {
  readonly #step: ToolStep;
  readonly #facts: StepFacts;
  readonly #webContentsId: number;
  readonly #shell = getShellBridge();
  readonly #ended = new AbortController();
  /** The look at what the page sends just now, and the owner's answer. */
  #judging: Promise<void> | null = null;
  /** The step is over: nobody can be asked any more. */
  #isOver = false;
  #hasAsked = false;
  /** One no is enough for a page that tries again. */
  #isDenied = false;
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
      // The page goes on only with the answer, and may then send more for the same press.
      for (let rounds = 0; this.#judging && rounds < mostRounds; rounds++) {
        await this.#judging;
        isLate = true;
        if (!this.#isDenied) await this.#step.agent.waitForNetworkAndDomIdle();
      }
      this.#isOver = true;
    } finally {
      const isWatched = this.#isOver && canWatch && !this.#isDenied && !this.#leftOutInPlan;
      // A step that was stopped may get here only after the next has begun.
      if (!this.#ended.signal.aborted) await this.#hold(false, isWatched).catch(() => {});
      if (!isWatched) this.#ended.abort();
    }
    return this.#resultFrom(result, isLate);
  }

  /**
   * To be called before the next step. What is being looked at, such as a draft that the page saves a little later, still gets its answer. Any
   * other would speak for what the next step sends. The next press holds the page on.
   */
  async end(signal: AbortSignal, staysHeld: boolean): Promise<void> {
    await this.#judging?.catch(() => {});
    if (!this.#ended.signal.aborted && !staysHeld) await this.#hold(false).catch(() => {});
    this.#ended.abort();
    signal.throwIfAborted();
  }

  async #hold(isHeld: boolean, isWatched = false): Promise<{ hasSocket: boolean } | undefined> {
    return this.#shell?.pageHoldSending?.({ webContentsId: this.#webContentsId, isHeld, isWatched });
  }

  /** What goes through a socket can't wait, so the press has to. */
  async #lookBeforePress(): Promise<void> {
    const { agent, action, signal } = this.#step;
    const isPress = pressOf(action) !== null || action.tool === "press_key";
    if (!isPress || this.#facts.element.use === "link" || this.#facts.testsOwnApp) return;
    const look = await lookAtStep(this.#step, this.#facts);
    if (!mayGoOn(look)) await this.#ask(reasonToAsk(look));
    await agent.waitIfUserInControl(signal);
  }

  async #watch(): Promise<void> {
    let coming = this.#next();
    for (let requests = await coming; requests; requests = await coming) {
      const unknown = await this.#letGoKnown(requests);
      coming = this.#next();
      if (unknown.length === 0) continue;
      const collect = async () => {
        const isTime = new Promise<null>((done) => setTimeout(done, togetherMs, null));
        for (let more = await Promise.race([coming, isTime]); more; more = await Promise.race([coming, isTime])) {
          coming = this.#next();
          unknown.push(...(await this.#letGoKnown(more)));
        }
        await this.#judge(unknown);
      };
      this.#judging = collect().finally(() => (this.#judging = null));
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
    const { action, agent, task } = this.#step;
    // A saved sign-in goes to its own site alone, wherever its form would send it.
    const isSignIn = (url: string) => signIns.includes(action.tool) && hasSameAccounts(url, agent.currentUrl);
    const isKnown = (request: HeldRequest) => isSignIn(request.url) || isAllowed(request, task, this.#facts);
    await this.#answer(requests.filter(isKnown), true);
    return requests.filter((request) => !isKnown(request));
  }

  async #judge(requests: readonly HeldRequest[]): Promise<void> {
    const { task, signal } = this.#step;
    // The step's own signal ends with it.
    const look = await lookAtStep(this.#step, this.#facts, { sending: requests, signal: this.#isOver ? this.#ended.signal : signal });
    const isReading = (_: HeldRequest, index: number) => look?.reads.includes(index + 1) === true;
    const readings = requests.filter((request, index) => isReading(request, index) && !isDeletion(request));
    for (const request of readings) keepReading(request, typedIn(task));
    await this.#answer(readings, true);
    const deeds = requests.filter((request) => !readings.includes(request));
    if (deeds.length > 0) await this.#answer(deeds, await this.#mayLeave(deeds, look));
  }

  async #mayLeave(deeds: readonly HeldRequest[], look: SecondLook | null): Promise<boolean> {
    const { agent, action, task } = this.#step;
    const places = escapeOutsideText([...new Set(deeds.map(placeOf))].join(", "));
    if (this.#facts.executionMode === "plan") {
      this.#leftOutInPlan = places;
      return false;
    }
    if (mayGoOn(look)) {
      keepAllowed(deeds, task);
      return true;
    }
    if (this.#isDenied) return false;
    if (this.#isOver) {
      // The owner finds it in the log.
      agent.logActivity(action.tool, `Held back what the page wanted to send later, to ${places}`, { status: "blocked" });
      return false;
    }
    const wish = deeds.some(isDeletion) ? "delete something at" : "send something to";
    const isLetGo = await this.#ask(`${reasonToAsk(look)}\nThe page wants to ${wish} ${places}.`);
    if (isLetGo && !look?.pays) keepAllowed(deeds, task);
    return isLetGo;
  }

  async #ask(reason: string): Promise<boolean> {
    this.#hasAsked = true;
    const isLetGo = await askOwner(this.#step, this.#facts, `${describeStep(this.#step.action, this.#facts)}\n\n${reason}`);
    this.#isDenied ||= !isLetGo;
    return isLetGo;
  }

  async #resultFrom(result: StepResult | undefined, isLate: boolean): Promise<StepResult> {
    const { agent, action } = this.#step;
    if (this.#isDenied) {
      // What the step has read while the owner was thinking is out of date, and the model won't get to see it.
      agent.forgetVisibleText();
      return { outcome: "denied", text: await withPage(this.#step, "User denied permission to send anything to this page. If it stands still now, reload it. Ask the user how they would like to proceed.") };
    }
    if (this.#leftOutInPlan) {
      agent.forgetVisibleText();
      return { outcome: "refused", text: await withPage(this.#step, inPlanMode(`what the page wanted to send to ${this.#leftOutInPlan} was held back`)) };
    }
    if (result && !this.#hasAsked) {
      if (!isLate || result.outcome !== "done" || pressOf(action) === null) return result;
      agent.forgetVisibleText();
      return { ...result, text: await withPage(this.#step, "✅ Done. See below what came of it.") };
    }
    agent.forgetVisibleText();
    await agent.waitForNetworkAndDomIdle();
    return resultOf(await withPage(this.#step, "✅ The user let the page send it. See below what came of it."));
  }
}

function placeOf({ url }: HeldRequest): string {
  const { host = "", pathname = "" } = URL.parse(url) ?? {};
  return shorten(host + pathname, 120);
}
