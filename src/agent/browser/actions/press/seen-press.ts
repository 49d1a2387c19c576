import { soundsLikeDeed } from "#common/guards/deed-words.ts";
import { hasSameAccounts } from "#common/net/public-site.ts";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { withoutChance } from "#common/text/without-chance.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { isFoundAsked } from "../judge-step.ts";
import { foreseenIn } from "../next-entries.ts";
import { typedIn } from "../second-look/deed-of-step.ts";
import { wasFoundBefore, type Entry } from "../second-look/found-entries.ts";
import type { ToolStep } from "../tool-step.ts";
import { placesReadAt } from "./known-readings.ts";
import { pressesButton } from "./press-of-step.ts";
import { partsOf, wordsOfName, type Part } from "./request-parts.ts";

interface Seen {
  /** The kinds of requests that a look has found to belong to a press, without what was told in them. */
  ways: Set<string>;
  /** What the steps write that a look has found to be asked for. Many a cell is saved only with the next step. */
  texts: Set<string>;
}

const seenBy = new WeakMap<TaskFacts, Seen>();

function seenIn(task: TaskFacts): Seen {
  const seen = seenBy.get(task) ?? { ways: new Set(), texts: new Set() };
  seenBy.set(task, seen);
  return seen;
}

/**
 * What somebody has found to be asked for about one press. One "Create" often sends several requests, each with what the server has answered to the
 * last one: those that only go on with it need no look of their own, and no answer in their midst leaves half a product.
 */
class SeenPress {
  readonly #task: TaskFacts;
  readonly #page: string;
  readonly #button: string;
  /** What was told as a whole: a number in the midst of a date is no sum. */
  readonly #values = new Set<string>();
  readonly #words = new Set<string>();
  #isSeen = false;
  /** What an answer names from now on may be new. */
  #hasSent = false;

  constructor({ task, action }: ToolStep, { currentUrl, element }: StepFacts) {
    this.#task = task;
    this.#page = currentUrl;
    this.#button = pressesButton(action) ? element.button : "";
    // Whoever leaves a field saves what others have written.
    if (this.#button === "") for (const text of seenIn(task).texts) this.#values.add(text);
  }

  get isSeen(): boolean {
    return this.#isSeen;
  }

  /** To be called with this step, and with those that a look has seen beside it, once they were found to be asked for. */
  noteSteps(steps: readonly Entry[]): void {
    this.#isSeen = true;
    for (const text of typedIn(this.#task)) this.#values.add(asCompared(text));
    for (const { typedText } of steps.map(({ facts }) => facts)) if (typedText) seenIn(this.#task).texts.add(asCompared(typedText));
    const { pathname = "", searchParams = [] } = URL.parse(this.#page) ?? {};
    for (const value of [...pathname.split("/"), ...[...searchParams].map(([, found]) => found)]) this.#values.add(asCompared(value));
    this.#noteWords(`${pathname} ${placesReadAt(this.#page).join(" ")}`);
    for (const { action, facts: { element, typedText } } of steps) {
      const { label, button, beside, surroundings } = element;
      const entries = surroundings.entries.split("\n").map((line) => /^(.*?): (.*)$/.exec(line)?.slice(1) ?? [line, line]);
      for (const value of [typedText, actionText(action, "text", "option", "value"), label, button, ...beside.split(" · "), ...entries.map(([, value = ""]) => value)]) this.#values.add(asCompared(value));
      this.#noteWords([label, button, ...entries.map(([name]) => name)].join(" "));
    }
  }

  /** To be called with what was let go. `isFound`: a look has found that it is asked for, so that the next press may do the same. */
  noteSent(requests: readonly HeldRequest[], isFound: boolean): void {
    this.#isSeen = true;
    this.#hasSent = true;
    for (const request of isFound ? requests : []) seenIn(this.#task).ways.add(this.#wayOf(request));
    for (const { address, parts } of requests.map(partsOf)) {
      this.#noteWords([address, ...parts.map(({ name }) => name)].join(" "));
      for (const { value } of parts) this.#values.add(asCompared(value));
    }
  }

  /** Whether a request only goes on with what was seen. What deletes something or carries a secret, the caller judges for itself. */
  covers(request: HeldRequest): boolean {
    if ((!this.#isSeen && this.#button !== "") || request.method === "CALL" || !hasSameAccounts(request.url, this.#page)) return false;
    const { address, parts } = partsOf(request);
    if (seenIn(this.#task).ways.has(this.#wayOf(request)) && (this.#isSeen || parts.some(({ value }) => this.#values.has(asCompared(value))))) return true;
    if (!this.#isSeen) return false;
    const untold = parts.filter((part) => !this.#isTold(part, request));
    const unknown = wordsOfName([address, ...parts.map(({ name }) => name)].join(" ")).filter((word) => !this.#knows(word));
    if (unknown.length === 0) return untold.every(isNameOfRecord);
    // Nobody has anything to lose of a record that exists only since this press.
    const isOfNewRecord = this.#hasSent && (request.createdIds ?? []).length > 0;
    return isOfNewRecord && untold.length === 0 && !soundsLikeDeed(`http://page/${unknown.join("/")}`);
  }

  #noteWords(text: string): void {
    for (const word of wordsOfName(text)) this.#words.add(word);
  }

  /** Also "price" for "prices". A number in a name tells nobody anything. */
  #knows(word: string): boolean {
    const isForm = (known: string) => Math.min(known.length, word.length) >= shortestStem && Math.abs(known.length - word.length) <= 2 && (known.startsWith(word) || word.startsWith(known));
    return /\d|^id$/.test(word) || this.#words.has(word) || [...this.#words].some(isForm);
  }

  #isTold({ name, value }: Part, { createdIds = [] }: HeldRequest): boolean {
    if (emptyValues.has(value) || this.#values.has(asCompared(value)) || createdIds.includes(value) || isNow(value) || currencies.has(value.toUpperCase())) return true;
    return value === "true" && wordsOfName(name).every((word) => this.#knows(word));
  }

  /** Equal for requests of this button that differ only in what was told, and in the names of records: those are numbers to everybody. */
  #wayOf(request: HeldRequest): string {
    const { address, parts } = partsOf(request);
    const path = address.split("/").map(withoutChance).join("/");
    const said = parts.map((part) => `${part.name}=${this.#isTold(part, request) || isNameOfRecord(part) ? "…" : part.value}`);
    return [this.#button, request.method, URL.parse(request.url)?.host, path, ...said].join("\n");
  }
}

/** What is known of a press before it begins: it may have been judged by itself, or with the form that it sends. */
export function seenPressOf(step: ToolStep, facts: StepFacts): SeenPress {
  const { task, action } = step;
  const press = new SeenPress(step, facts);
  const self = { action, facts };
  if (wasFoundBefore(task, self)) press.noteSteps([self, ...foreseenIn(task).filter((entry) => wasFoundBefore(task, entry))]);
  else if (isFoundAsked(step, facts)) press.noteSteps([self]);
  return press;
}

const shortestStem = 4;
const currencies: ReadonlySet<string> = new Set(Intl.supportedValuesOf("currency"));
const emptyValues: ReadonlySet<string> = new Set(["", "false", "null"]);

function asCompared(value: string): string {
  const plain = value.trim().toLowerCase().replace(/\s+/g, " ");
  return /^-?\d+(?:[.,]\d+)?$/.test(plain) ? String(Number(plain.replace(",", "."))) : plain;
}

const minuteMs = 60_000;

/** Many a request says when it was sent. */
function isNow(value: string): boolean {
  const time = /^\d{13}$/.test(value) ? Number(value) : /^\d{4}-\d\d-\d\dT/.test(value) ? Date.parse(value) : NaN;
  return Math.abs(time - Date.now()) < minuteMs;
}

function isNameOfRecord({ name, value }: Part): boolean {
  return (withoutChance(value) === "…" && /^[\w-]+$/.test(value)) || (/(?:^id|[._-]id|[a-z]I[dD])$/.test(name) && /^\d+$/.test(value));
}
