import { soundsLikeDeed } from "#common/guards/deed-words.ts";
import { hasSameAccounts } from "#common/net/public-site.ts";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { withoutChance } from "#common/text/without-chance.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { isFoundAsked } from "../judge-step.ts";
import { foreseenIn } from "../next-entries.ts";
import { findingOf, wasFoundBefore, type Entry } from "../second-look/found-entries.ts";
import type { ToolStep } from "../tool-step.ts";
import { placesReadAt } from "./known-readings.ts";
import { asCompared, isCommonValue, isNameOfRecord, isSomebody, recordsOf } from "./part-kinds.ts";
import { opensFirst, pressesButton } from "./press-of-step.ts";
import { partsOf, recordsIn, wordsOfName, type Part } from "./request-parts.ts";
import { judgedTexts } from "./unseen-texts.ts";

interface Seen {
  /** The kinds of requests that a look has found to belong to a press, without what was told in them. */
  ways: Set<string>;
  /** What the steps write that a look has found to be asked for, by field. Many a cell is saved only with the next step. */
  texts: Map<string, string>;
  /** What stood in the headers of requests that it has found to belong to a press. */
  headers: Set<string>;
  /** By finding, the records that its presses have changed. */
  records: Map<string, readonly string[]>;
}

const seenBy = new WeakMap<TaskFacts, Seen>();

function seenIn(task: TaskFacts): Seen {
  const seen = seenBy.get(task) ?? { ways: new Set(), texts: new Map(), headers: new Set(), records: new Map() };
  seenBy.set(task, seen);
  return seen;
}

/**
 * What somebody has found to be asked for about one press. One "Create" often sends several requests, each with what the server has answered to the
 * last one: those that only go on with it need no look of their own, and no answer in their midst leaves half a product.
 */
export class SeenPress {
  readonly #task: TaskFacts;
  readonly #page: string;
  /** "" for a step that only leaves a field. */
  readonly #button: string;
  /** What was told as a whole: a number in the midst of a date is no sum. */
  readonly #values = new Set<string>();
  /** Of names, labels and addresses. */
  readonly #words = new Set<string>();
  /** Those of addresses that got something. */
  readonly #places = new Set<string>();
  /** Each once: the same for another record is another matter. */
  readonly #usedWays = new Set<string>();
  readonly #finding: string;
  /** Those of earlier presses. None once a look has seen what this one sends. */
  #knownRecords: readonly string[];
  #isSeen = false;
  #hasSent = false;
  /** Somebody's address stood in it: what goes on with that may be a letter. */
  #namesSomebody = false;

  constructor({ task, action }: ToolStep, facts: StepFacts) {
    const { currentUrl, element } = facts;
    this.#task = task;
    this.#finding = findingOf(task, { action, facts });
    this.#knownRecords = seenIn(task).records.get(this.#finding) ?? [];
    this.#page = currentUrl;
    this.#button = pressesButton(action) ? element.button : "";
  }

  get isSeen(): boolean {
    return this.#isSeen;
  }

  /** To be called with this step, and with those that a look has seen beside it, once they were found to be asked for. */
  noteSteps(steps: readonly Entry[]): void {
    this.#isSeen = true;
    const { pathname = "", searchParams = [] } = URL.parse(this.#page) ?? {};
    this.#noteValues([...judgedTexts(this.#task), ...pathname.split("/"), ...[...searchParams].map(([, value]) => value)]);
    addWords(this.#words, pathname);
    for (const { action, facts: { element, typedText } } of steps) {
      const { label, button, beside, surroundings } = element;
      const entries = surroundings.entries.split("\n").map((line) => /^(.*?): (.*)$/.exec(line)?.slice(1) ?? [line, line]);
      this.#noteValues([typedText, actionText(action, "text", "option", "value"), label, button, ...beside.split(" · "), ...entries.map(([, value = ""]) => value)]);
      addWords(this.#words, [label, button, ...entries.map(([name]) => name)].join(" "));
    }
  }

  /** To be called with what was let go after a look, and with the steps that it has seen; without them where the owner has made an exception. */
  noteSent(requests: readonly HeldRequest[], steps: readonly Entry[]): void {
    const { ways, texts, headers } = seenIn(this.#task);
    this.#knownRecords = [];
    for (const request of requests) headers.add(request.headers ?? "");
    if (steps.length > 0) this.noteSteps(steps);
    for (const { facts: { element, typedText } } of steps) if (typedText) texts.set(element.id || element.label, asCompared(typedText));
    for (const request of steps.length > 0 ? requests : []) ways.add(this.#wayOf(request));
    this.#isSeen = true;
    for (const request of requests) this.#note(request);
  }

  /** Whether a request only goes on with what was seen, and may leave. What deletes something or carries a secret, the caller judges for itself. */
  takes(request: HeldRequest): boolean {
    const isToldByHeader = Boolean(request.headers) && !seenIn(this.#task).headers.has(request.headers ?? "");
    if (request.method === "CALL" || isToldByHeader || !hasSameAccounts(request.url, this.#page) || this.#isForAnother(request)) return false;
    const isTaken = this.#isKnownWay(request) || (this.#isSeen && (this.#hasSent ? this.#goesOn(request) : this.#isJudged(request)));
    if (isTaken) this.#note(request);
    return isTaken;
  }

  /** The look before the last press of this name has seen whom that was for. */
  #isForAnother(request: HeldRequest): boolean {
    const isNew = (value: string) => !this.#knownRecords.includes(value) && !this.#isTold({ name: "id", value }, request);
    return this.#knownRecords.length > 0 && this.#button !== "" && recordsOf(request).some(isNew);
  }

  #isKnownWay(request: HeldRequest): boolean {
    const { ways, texts } = seenIn(this.#task);
    if (this.#isSeen) return !this.#usedWays.has(this.#wayOf(request)) && ways.has(this.#wayOf(request));
    if (this.#button !== "") return false;
    // Whoever leaves a field saves what was written before.
    const [field, text] = [...texts].find(([, written]) => partsOf(request).parts.some(({ value }) => asCompared(value) === written)) ?? [];
    if (field === undefined || text === undefined) return false;
    this.#values.add(text);
    if (!ways.has(this.#wayOf(request))) return false;
    texts.delete(field);
    return true;
  }

  /** The first one says nothing beyond the step that was judged. The name of a record is a number to everybody. */
  #isJudged(request: HeldRequest): boolean {
    const { path, operations, parts } = partsOf(request);
    const readAt = placesReadAt(this.#page);
    // "/api" in front of it, or the one place of all operations, isn't what it is about.
    const own = operations && readAt.includes(path) ? "" : path.replace(/^\/[^/]+(?=\/[^/]*\p{L})/u, (first) => (readAt.some((place) => place.startsWith(`${first}/`)) ? "" : first));
    // "documentId" only repeats which record the page shows.
    const isInFront = (part: Part) => isNameOfRecord(part) && this.#page.includes(part.value) && withoutChance(part.value) === "…" && !soundsLikeDeed(`http://page/${part.name}`);
    const names = parts.filter((part) => !isInFront(part)).map(({ name }) => name);
    const isKnown = this.#unknownIn([own, operations, ...names], this.#words).length === 0;
    return isKnown && parts.every((part) => this.#isTold(part, request) || isNameOfRecord(part));
  }

  /** A later one goes on with the same record, or with one that exists only since this press. */
  #goesOn(request: HeldRequest): boolean {
    const { path, operations, parts } = partsOf(request);
    const { createdIds = [] } = request;
    const records = recordsIn(path).map((value) => ({ name: "id", value }));
    if (![...parts, ...records].every((part) => this.#isTold(part, request))) return false;
    const names = parts.map(({ name }) => name);
    if (this.#unknownIn([path, operations], this.#places).length === 0 && this.#unknownIn(names, this.#words).length === 0) return true;
    const unknown = this.#unknownIn([path, operations, ...names], this.#words);
    return createdIds.length > 0 && !this.#namesSomebody && !parts.some(isSomebody) && !soundsLikeDeed(`http://page/${unknown.join("/")}`);
  }

  #note(request: HeldRequest): void {
    const { path, operations, parts } = partsOf(request);
    const { records } = seenIn(this.#task);
    if (request.method !== "GET") records.set(this.#finding, [...(records.get(this.#finding) ?? []), ...recordsOf(request)]);
    this.#usedWays.add(this.#wayOf(request));
    this.#hasSent = true;
    this.#namesSomebody ||= parts.some(isSomebody);
    addWords(this.#places, `${path} ${operations}`);
    addWords(this.#words, [path, operations, ...parts.map(({ name }) => name)].join(" "));
    this.#noteValues([...path.split("/"), ...parts.map(({ value }) => value)]);
  }

  #noteValues(values: readonly string[]): void {
    for (const value of values) this.#values.add(asCompared(value));
  }

  /** Also "price" is known by "prices". A number in a name tells nobody anything. */
  #unknownIn(names: readonly string[], known: ReadonlySet<string>): string[] {
    const isForm = (word: string, other: string) => Math.min(other.length, word.length) >= shortestStem && Math.abs(other.length - word.length) <= 2 && (other.startsWith(word) || word.startsWith(other));
    return wordsOfName(names.join(" ")).filter((word) => !/\d|^id$/.test(word) && !known.has(word) && ![...known].some((other) => isForm(word, other)));
  }

  #isTold({ name, value }: Part, { createdIds = [] }: HeldRequest): boolean {
    if (isCommonValue(value) || this.#values.has(asCompared(value)) || createdIds.includes(value)) return true;
    return value === "true" && this.#unknownIn([name], this.#words).length === 0;
  }

  /** Equal for requests of this button that differ only in what was told, and in the names of records. */
  #wayOf(request: HeldRequest): string {
    const { path, operations, parts } = partsOf(request);
    const said = parts.map((part) => `${part.name}=${this.#isTold(part, request) || isNameOfRecord(part) ? "…" : part.value}`);
    return [this.#button, request.method, request.headers ?? "", URL.parse(request.url)?.host, path.split("/").map(withoutChance).join("/"), operations, ...said].join("\n");
  }
}

/** What is known of a press before it begins: it may have been judged by itself, or with the form that it sends. */
export function seenPressOf(step: ToolStep, facts: StepFacts): SeenPress {
  const { task, action } = step;
  const press = new SeenPress(step, facts);
  const self = { action, facts };
  if (opensFirst(facts.element.button)) return press;
  if (wasFoundBefore(task, self)) press.noteSteps([self, ...foreseenIn(task).filter((entry) => wasFoundBefore(task, entry))]);
  else if (isFoundAsked(step, facts)) press.noteSteps([self]);
  return press;
}

const shortestStem = 4;

function addWords(words: Set<string>, text: string): void {
  for (const word of wordsOfName(text)) words.add(word);
}
