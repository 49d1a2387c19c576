import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { findReading, textStart, unchangedText } from "#agent/browser/snapshot/reading-marks.ts";
import { outsideTag } from "#common/guards/outside-data.ts";
import { browserToolFacts } from "#common/tools/browser-tools.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import {
  detectSameUrlNoProgress, detectUrlPingPong, isDeadEnd, isStallObservation, type LoopCheckResult, type LoopStepRecord,
} from "./loop-detection.ts";
import { captureScreenshotDhash } from "./screen-hash.ts";
import type { DoneStep } from "./workflow-recorder.ts";

/** What differs from reading to reading of a page that stands still. */
const passingMarks = new RegExp(`${outsideTag}\\w+|#\\d+|\\b\\d{1,2}:\\d\\d(?::\\d\\d)?\\b|\\b\\d{1,3} ?[a-z]{1,10} ago\\b`, "g");

const actingTools = new Set(["click", "type", "press_key", "select", "scroll"]);
/** A blinking cursor or a small advertisement makes no other screen. */
const mostBitsOfOneScreen = 5;
const writingTools = new Set(["type", "select"]);
/** An export may take its half an hour. */
const mostWaits = 30;

/** Notices when a turn no longer gets on. A step gets on when it finds out or writes something that the turn hasn't yet. */
export class LoopWatch {
  readonly #steps: LoopStepRecord[] = [];
  readonly #known = new Set<string>();
  readonly #prints: string[] = [];
  /** Where each step came to nothing; "" for one that didn't. */
  readonly #fruitlessOn: string[] = [];
  #lastReading = "";
  #waits = 0;
  #hasJustWaited = false;

  /** "warn": the model should hear the reason; "halt": the turn has to end. */
  async check(done: DoneStep): Promise<Pick<LoopCheckResult, "level" | "reason">> {
    const { action, result, urlAfter } = done;
    const hasFailed = result.outcome !== "done";
    const isInBrowser = action.tool in browserToolFacts;
    // Whoever waits for the page, and looks whether it is ready, tries nothing again.
    const isLookAfterWait = this.#hasJustWaited && action.tool === "read_page";
    this.#hasJustWaited = action.tool === "wait" && !hasFailed && ++this.#waits <= mostWaits;
    if (this.#hasJustWaited || isLookAfterWait) {
      this.#isNews(done);
      return { level: "none", reason: "" };
    }
    // A file or a program may speak of "blocked" users.
    const isAtEnd = hasFailed || (isInBrowser && isDeadEnd(result.text));
    const didStallOrFail = isAtEnd || result.turnedDown !== undefined || (isInBrowser && isStallObservation(result.text));
    const step: LoopStepRecord = {
      url: urlAfter,
      tool: action.tool,
      // Never what is typed: it may be a password, and ends up in the log.
      target: actionText(action, "target", "url", "query", "key"),
      didMeaningfulWriteOrCapture: !hasFailed && (this.#isNews(done) || (!isAtEnd && (await this.#looksNew(done)))),
      didStallOrFail,
    };
    const checks = [detectSameUrlNoProgress(this.#steps, step), detectUrlPingPong(this.#steps, step)];
    this.#steps.push(step);
    // A button may do nothing at all. Others load down one file after the other.
    const before = this.#steps.at(-2);
    const isSamePress = action.tool === "click" && before?.tool === "click" && before.target === step.target;
    const isDeadPress = this.#standsStill(result.text) && isSamePress && !step.didMeaningfulWriteOrCapture;
    const isPagesFault = result.outcome === "failed" || (!hasFailed && (isAtEnd || isDeadPress));
    this.#fruitlessOn.push(isPagesFault && isInBrowser ? urlAfter : "");
    return checks.find(({ level }) => level === "halt") ?? checks.find(({ level }) => level === "warn") ?? { level: "none", reason: "" };
  }

  /** How many of the last steps brought nothing. */
  get stallsInARow(): number {
    return this.#steps.length - 1 - this.#steps.findLastIndex(({ didStallOrFail }) => !didStallOrFail);
  }

  /** The page on which the last two steps came to nothing through no rule and no word of the owner; "" when there is none. */
  get stuckOn(): string {
    const [before, last] = this.#fruitlessOn.slice(-2);
    return last && last === before ? last : "";
  }

  /** Whether the page reads just as after the step before. */
  #standsStill(text: string): boolean {
    const at = findReading(text);
    const reading = at < 0 ? "" : text.slice(at).replace(passingMarks, "");
    const isSame = reading !== "" && reading === this.#lastReading;
    this.#lastReading = reading;
    return isSame;
  }

  /** Maps, drawings and sheets change without a word. */
  async #looksNew({ action }: DoneStep): Promise<boolean> {
    if (!actingTools.has(action.tool)) return false;
    const print = await captureScreenshotDhash(dockedBrowserAgent);
    if (!print) return false;
    const isNew = this.#prints.every((known) => differingBits(known, print) > mostBitsOfOneScreen);
    this.#prints.push(print);
    return isNew && this.#prints.length > 1;
  }

  #isNews({ action, result: { text } }: DoneStep): boolean {
    const page = text.slice(Math.max(0, findReading(text))).replace(passingMarks, "");
    // A text that the model has already stands as one line.
    const findings = page.split(textStart).filter((part) => !part.includes(unchangedText));
    // Some editors show nothing of what is typed to whoever reads the page.
    if (writingTools.has(action.tool)) findings.push(JSON.stringify(action));
    const news = findings.filter((finding) => !this.#known.has(finding));
    for (const finding of news) this.#known.add(finding);
    return news.length > 0;
  }
}

function differingBits(one: string, other: string): number {
  const difference = BigInt(`0x${one}`) ^ BigInt(`0x${other}`);
  return difference.toString(2).replaceAll("0", "").length;
}
