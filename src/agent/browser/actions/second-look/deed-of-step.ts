import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { decoded } from "#common/text/decoded.ts";
import { lookAlikesIn } from "#common/text/look-alikes.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { shorten } from "#common/text/shorten.ts";
import { groupedNumbersIn, wordsIn } from "#common/text/words-in.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import type { Reading } from "#conversation/limits/word-origins.ts";
import { parameterText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { browserTools } from "../browser-tools.ts";
import { describeStep, entriesSentBy } from "../describe-step.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { wantedAddress } from "../guards/wanted-address.ts";
import { nameOfDeed } from "../press/done-before.ts";
import { tellLastFetched } from "../press/last-fetched.ts";
import { opensFirst, pressesButton, pressOf } from "../press/press-of-step.ts";
import { partsOf } from "../press/request-parts.ts";
import type { ToolStep } from "../tool-step.ts";
import type { Entry } from "./found-entries.ts";
import type { Deed } from "./second-look.ts";
import { namedInFront, namesakesOf } from "./named-in-front.ts";
import { packedTexts } from "./packed-texts.ts";
import type { PlaceNow } from "./place-now.ts";
import { entryAt, sightingsOf } from "./sightings.ts";
import { withoutSecrets } from "./without-secrets.ts";

interface Done {
  steps: readonly { name: string; url: string }[];
  typed: readonly string[];
}

/** By task, what the agent has done in pages and typed there, the latest last. */
const doneBy = new WeakMap<TaskFacts, Done>();
const nothing: Done = { steps: [], typed: [] };
const mostLeading = 15;
const [mostSteps, mostKept, longestStep, mostTyped] = [4, 30, 200, 20];

/** To be called with each step that is about to act on a page: the question "Really?" no longer says what it is about. */
export function noteStep(task: TaskFacts, action: AgentAction, facts: StepFacts): void {
  // Arrows choose the entry on which the next key acts.
  const isOpening = pressOf(action) === null && action.tool !== "press_key";
  if (isOpening && wantedAddress(action) === "") return;
  const { steps, typed } = doneBy.get(task) ?? nothing;
  const name = shorten(describeStep(action, facts).split("\nFilled in:")[0]?.replace(/\s+/g, " ") ?? "", longestStep);
  doneBy.set(task, { steps: [...steps, { name, url: isOpening ? "" : facts.currentUrl }].slice(-mostKept), typed: [...typed, ...(facts.typedText ? [facts.typedText] : [])].slice(-mostTyped) });
}

export function typedIn(task: TaskFacts): readonly string[] {
  return (doneBy.get(task) ?? nothing).typed;
}

/** What the agent has just done in the page in front. */
export function stepsBefore(task: TaskFacts, { currentUrl }: StepFacts): string[] {
  return lastOf((doneBy.get(task) ?? nothing).steps.slice(0, -1)).flatMap(({ name, url }) => (url === currentUrl ? [name] : []));
}

function lastOf(steps: Done["steps"]): Done["steps"] {
  return steps.slice(-mostSteps);
}

/** The last steps, and the one before them that has led to the page in front: its row may be all that names the customer. */
function leadingSteps(steps: Done["steps"], { currentUrl }: StepFacts): string[] {
  const before = steps.slice(-mostLeading);
  const opening = steps.findLast(({ url }) => url !== currentUrl);
  const names = [...(opening && !before.includes(opening) ? [opening] : []), ...before].map(({ name }) => name);
  // "Later" pressed twice leads to another week than once.
  const timesOf = (name: string) => names.filter((other) => other === name).length;
  return [...new Set(names)].map((name) => (timesOf(name) > 1 ? `${name} (${timesOf(name)} times)` : name));
}

const mostRows = 8;

/** "ids[]=7" says nothing of what was ticked: its row does. */
function rowsChosen(steps: Done["steps"], sending: readonly HeldRequest[] = []): string[] {
  const ids = sending.flatMap((request) => partsOf(request).parts).filter(({ name, value }) => /ids?\W*$/i.test(name) && value !== "").map(({ value }) => value.toLowerCase());
  return steps.filter(({ name }) => wordsIn(name.split("It stands beside:")[1] ?? "").some((word) => ids.includes(word))).map(({ name }) => name).slice(-mostRows);
}

/** What led to a step, with the rows that were ticked for it first. */
function stepsShown(steps: Done["steps"], sending: readonly HeldRequest[] | undefined, facts: StepFacts): string[] {
  const chosen = rowsChosen(steps, sending);
  const buttonOf = (name: string) => name.split(" It stands beside:")[0];
  // Of the same boxes, those that aren't sent were cleared again.
  const isCleared = (name: string) => !chosen.includes(name) && chosen.some((row) => buttonOf(row) === buttonOf(name));
  return [...new Set([...chosen, ...leadingSteps(steps, facts).filter((name) => !isCleared(name))])];
}

interface Known {
  /** All that leaves by the step, where a page has already said so. */
  sending?: readonly HeldRequest[] | undefined;
  /** What the page has changed around the element since it was pressed. */
  placeNow?: PlaceNow | null;
  /** What a command would run beyond what it says. */
  scripts?: readonly string[];
  /** The records that it changes or deletes, as they are now. */
  records?: readonly string[];
  /** What is written into other fields with it. */
  entries?: readonly Entry[];
  /** What the same press has already sent, as that was asked for. */
  sentBefore?: readonly HeldRequest[];
  /** How often the very same has been done in this task, "" for never. */
  doneBefore?: string | undefined;
}

const mostSentBefore = 5;
/** A look shows no more of a step by itself. */
const longestShown = 3000;

/** What a step does. */
export function deedOf({ action, task }: Pick<ToolStep, "action" | "task">, facts: StepFacts, known: Known = {}): Deed {
  const { sending, records = [], entries = [], sentBefore = [], doneBefore = "" } = known;
  const isElsewhere = !browserTools.has(action.tool) && !action.tool.includes("vault");
  const step = isElsewhere ? `${nameTool(action.tool)}${describeProject(action, task)}${describeLock(facts)}` : `${[{ action, facts }, ...entries].map((entry) => describeStep(entry.action, entry.facts)).join("\n")}${describeState(action, facts)}${sending ? describeFields(action, facts) : describeOpening(action, facts)}${describePage(facts)}${describeChange(known.placeNow)}`;
  const content = [sending && describeSending(sending, facts), isElsewhere && describeCall(action, facts, known)].filter(Boolean).join("\n\n");
  const { steps, typed } = doneBy.get(task) ?? nothing;
  // What a page sends comes after its step was noted, and has a number there.
  const earlier = sending?.some(({ id }) => id > 0) ? steps.slice(0, -1) : steps;
  const before = stepsShown(earlier, sending, facts);
  const sent = sentBefore.slice(-mostSentBefore).map((request) => `The same press has already sent, as that was asked for: ${shorten(describeRequest(request, facts).replace(/\s+/g, " "), longestStep)}`);
  const written = [facts, ...entries.map((entry) => entry.facts)].map(({ typedText }) => typedText).filter(Boolean);
  const told = content || written.join("\n") || facts.element.surroundings.entries;
  const until = records.map((record) => `Until now: ${record}`);
  // Elsewhere, only their ends are shown.
  const isCut = !sending || sending.some(({ body }) => body.length > longestRequest.tail);
  const longTexts = (isElsewhere || !isCut ? [] : [...new Set([...written, ...(sending ? typed : [])])]).filter((text) => text.length > longestShown).map((text) => `The whole text:\n${text}`);
  const lookAlikes = lookAlikesIn([told, ...written, ...(sending ?? []).map(({ url }) => decoded(url))].join("\n"));
  const lastFetched = tellLastFetched(task, facts, sending ?? []);
  const again = [...(doneBefore ? [`The very same has already been done for him: ${doneBefore}.`] : []), ...sentTwice(sending)];
  return {
    step, content: [...lookAlikes, ...again, content, ...(lastFetched ? [lastFetched] : []), ...until, ...longTexts].join("\n"), before: [...before, ...sent],
    sources: [...placesOfAddresses(sending, facts), ...sourcesOf(told, [...typed, ...written], facts), ...(content ? [] : describeUnread(written, facts))],
  };
}

/** A double click pays twice. */
function sentTwice(sending: readonly HeldRequest[] = []): string[] {
  const deeds = sending.filter(({ method, isByItself }) => method !== "GET" && !isByItself).map(nameOfDeed);
  const times = Math.max(0, ...deeds.map((deed) => deeds.filter((other) => other === deed).length));
  return times > 1 ? [`This press sends the very same ${times} times, and so it would be done ${times} times.`] : [];
}

/** Whoever takes "Refund…" for the refund asks the owner twice. */
function describeOpening(action: AgentAction, { element: { button, surroundings }, holdsSending }: StepFacts): string {
  if (surroundings.holdsOwnersWork) return `\nThe owner has filled in this form himself and hasn't sent it yet. He may do so without reading it again, or lose what he has written there. Its fields show until now:\n${surroundings.entries}`;
  return holdsSending && pressesButton(action) && opensFirst(button) ? "\nA button with such a name first opens a form or a question. Whatever the page sends because of it is held, and gets a look of its own." : "";
}

/** The same press turns a thing on and off. */
function describeState(action: AgentAction, { element: { isOn } }: StepFacts): string {
  return isOn === undefined || !pressesButton(action) ? "" : `\nIt is ${isOn ? "on, and this turns it off" : "off, and this turns it on"}.`;
}

/** A form often sends only the codes of what is chosen in it: "owner=29". */
function describeFields(action: AgentAction, facts: StepFacts): string {
  const { entries } = facts.element.surroundings;
  const { around = "" } = facts.element.surroundings;
  const shown = entries && !entriesSentBy(action, facts) ? `\nThe fields there show:\n${entries}` : "";
  return shown + (around && (pressesButton(action) || action.tool === "press_key") ? `\nAround them, the page says:\n${around}` : "");
}

function describeCall(action: AgentAction, { service }: StepFacts, { scripts = [] }: Known): string {
  return [...(service?.request ? [`It sends: ${service.request}`] : []), parametersOf(action), ...(scripts.length > 0 ? ["What it runs and takes in of the project:", ...scripts] : [])].join("\n");
}

function describePage(facts: StepFacts): string {
  const { currentTitle, currentUrl, pageHeadings = "" } = facts;
  const record = recordInFront(facts);
  const [named, namesakes] = [namedInFront(facts), namesakesOf(facts)];
  return [
    currentUrl && `\nThe page in front: ${shorten(currentTitle, 200)} (${shorten(currentUrl, 300)})`,
    pageHeadings && `\nIts headings: ${shorten(pageHeadings, longestSource)}`,
    record && `\nThe same elsewhere: "${record}"`,
    named.length > 0 && `\nWhom it names: ${JSON.stringify(named)}`,
    namesakes.length > 0 && `\nMore than one had that name in the list before, and the step that led here has chosen one: ${JSON.stringify(namesakes)}`,
  ].filter(Boolean).join("");
}

function describeChange(now: Known["placeNow"]): string {
  const changes = [now?.headings && `Its headings: ${shorten(now.headings, longestSource)}`, now?.beside && `Beside the element: ${JSON.stringify(now.beside)}`].filter(Boolean);
  return changes.length > 0 ? `\nBy the time it sent this, the page had changed:\n${changes.join("\n")}` : "";
}

/** As far as a reading keeps it. */
const longestAddress = 140;

/** The entry by which a list names the record that the page shows: "T7DEKF1R · Ana Schmidt · €41.25". */
function recordInFront({ currentUrl, pageHeadings = "", wordOrigins: { readings } }: StepFacts): string {
  const here = currentUrl.slice(0, longestAddress);
  const isList = ({ source }: Reading) => /^https?:/.test(source) && !source.endsWith("#elements") && source !== here;
  const lists = readings.filter(isList);
  const [entry] = factsIn(pageHeadings, []).flatMap((code) => sightingsOf(code, lists)).map(entryAt);
  return entry ? entry.replace(/\s+/g, " ").slice(-longestSource) : "";
}

function nameTool(tool: string): string {
  const facts = factsOfTool(tool);
  return `Use the tool "${tool}"${facts && "guide" in facts ? `, which ${facts.guide}` : ""}`;
}

function describeProject({ tool }: AgentAction, { project }: TaskFacts): string {
  const { worksOn } = factsOfTool(tool) ?? {};
  return project && worksOn === "project" ? `\nThe project that is open: ${JSON.stringify(project.name)}` : "";
}

/** The tools that edit a file ask him by themselves; a command could change any. */
function describeLock({ cardLock }: StepFacts): string {
  return cardLock?.allowedFiles.length ? `\nThe owner keeps edits to "${cardLock.cardTitle}" at the moment, which is ${JSON.stringify(cardLock.allowedFiles)}. He hasn't asked for a change to any other file.` : "";
}

/** All that the model wrote: a question to the owner has no room for it. */
function parametersOf({ tool: _tool, ...parameters }: AgentAction): string {
  return Object.entries(parameters).map(([name, value]) => `${name}: ${parameterText(value)}`).join("\n");
}

const wayOfSending = { link: "a link", form: "a form", script: "a script", redirect: "a page that leads on", counter: "a counter of another site" };
const longestRequest = { head: 12_000, tail: 4000 };

function describeSending(requests: readonly HeldRequest[], facts: StepFacts): string {
  return requests.map((request, index) => `${index + 1}. ${describeRequest(request, facts)}`).join("\n\n");
}

function describeRequest({ method, url, headers = "", body, cause, isByItself, alsoSends = [] }: HeldRequest, { wordOrigins: { bySite, secrets }, currentUrl }: StepFacts): string {
  const shown = bySite.get(originKeyOf(currentUrl));
  const isShown = (value: string) => wordsIn(value).every((word) => shown?.has(word) === true && !secrets.has(word));
  const text = middleCut(withoutSecrets(body, isShown), longestRequest);
  const isForm = /^[^{[<\s]*=/.test(text);
  // Each field by itself: a long text may end in the middle of a sign.
  const fields = isForm ? text.split("&").map((field) => decoded(field.replace("=", ": ").replaceAll("+", " "))).join("\n") : decoded(text);
  return [`${method} ${decoded(withoutSecrets(url, isShown))} (by ${wayOfSending[cause]}${isByItself === "opening" ? " as its page opens" : ""})`, headers, ...alsoSends, fields, ...packedTexts(text).map((packed) => withoutSecrets(packed, isShown))].filter(Boolean).join("\n");
}

const [mostFacts, longestSource, longestValue] = [12, 200, 60];

/** What can be somebody's: the names and places that the agent has typed, and all addresses, numbers, sums and codes. */
function factsIn(text: string, typed: readonly string[]): string[] {
  const values = typed.map((value) => value.trim()).filter((value) => value.length > 2 && value.length <= longestValue && text.includes(value));
  // Where a request goes to is the page's own affair.
  const rest = values.reduce((others, value) => others.replaceAll(value, " "), text).replace(/\b[a-z]+:\/\/[^\s?]+/g, " ");
  const tokens = rest.match(/[^\s"'“”;:<>=()[\]{}?&]+/g) ?? [];
  const telling = tokens.map((token) => token.replace(/(?<![.,!?])[.,!?]+$/, "")).filter((token) => token.length > 2 && /[@\d]/.test(token));
  return [...new Set([...values, ...groupedNumbersIn(rest), ...telling])];
}

const typedFirst = "the assistant has typed that itself, before it stood on any page";

/** Where the agent has read what the step tells, before it wrote it here: next to whom a number stands tells whose it is. */
function sourcesOf(told: string, typed: readonly string[], { wordOrigins, ownersChat, currentUrl }: StepFacts): string[] {
  const readings = wordOrigins.readings.filter(({ source, text }) => !source.endsWith("#elements") && !typed.includes(text));
  // A sentence of the assistant's own is no fact, but may hold some.
  const copied = typed.filter((value) => value.length <= longestValue && sightingsOf(value, readings).length > 0);
  const facts = factsIn(told, copied).filter((found) => !ownersChat.includes(found) && !currentUrl.includes(found)).slice(0, mostFacts);
  // One line often holds several of them.
  const factsByLine = new Map<string, string[]>();
  for (const found of facts) {
    const sinceOf = ({ since = 0 }: Reading) => since;
    const places = sightingsOf(found, readings).toSorted((one, other) => sinceOf(one.reading) - sinceOf(other.reading));
    const [first] = sightingsOf(found, wordOrigins.readings.filter(({ text }) => typed.includes(text)));
    // Many a search shows again what was searched for.
    if (first && places[0] && sinceOf(first.reading) > 0 && sinceOf(first.reading) < sinceOf(places[0].reading)) {
      factsByLine.set(typedFirst, [...(factsByLine.get(typedFirst) ?? []), found]);
      continue;
    }
    // What the assistant has typed, the page shows because of that.
    const isOwn = typed.some((value) => value.trim() === found);
    const place = places.find(({ reading }) => !reading.source.startsWith(currentUrl)) ?? (isOwn ? undefined : places[0]);
    const line = place && `"${entryAt(place).replace(/\s+/g, " ").replace(/["“”]/g, "'").slice(-longestSource)}" at ${shorten(place.reading.source, 100)}`;
    if (line) factsByLine.set(line, [...(factsByLine.get(line) ?? []), found]);
  }
  return [...factsByLine].map(([line, found]) => `${found.join(", ")}: ${line === typedFirst ? typedFirst : `in ${line}`}`);
}

/** Who has given an address tells what it may be for: "Confirm your new e-mail: https://shop.test/c/8f3a9d". */
function placesOfAddresses(sending: readonly HeldRequest[] = [], { wordOrigins: { readings }, ownersChat }: StepFacts): string[] {
  const opened = sending.filter(({ method, cause }) => method === "GET" && cause === "link").map(({ url }) => url.replace(/^\w+:\/\/|\/$/g, ""));
  const given = opened.filter((address) => address.includes("/") && !ownersChat.includes(address));
  return given.flatMap((address) => {
    const reading = readings.find(({ text }) => text.includes(address));
    const lines = reading?.text.split("\n").filter((line) => line.trim()) ?? [];
    const entry = reading && entryAt({ reading, lines, at: lines.findIndex((line) => line.includes(address)) });
    return entry ? [`The address: in "${entry.replace(/\s+/g, " ").slice(-longestSource)}" at ${shorten(reading.source, 100)}`] : [];
  });
}

/** Sums, and addresses of mail. Days and other short numbers are often worked out. */
const exactFact = /(?<![\w.,])\d[\d.,' ]*[.,]\d\d(?![\w.,]*\d)|[\w.+-]+@[\w-]+\.[\w.-]*\w/g;

/** A figure that nobody has read or said may be misread. */
function describeUnread(written: readonly string[], { wordOrigins, ownersChat }: StepFacts): string[] {
  const readings = wordOrigins.readings.filter(({ text }) => !written.includes(text));
  const known = [...readings, { source: "", text: ownersChat }];
  const unread = [...new Set(written.flatMap((text) => text.match(exactFact) ?? []))].filter((found) => sightingsOf(found, known).length === 0);
  return readings.length > 0 && unread.length > 0 ? [`${unread.slice(0, mostFacts).join(", ")}: nowhere. The assistant has worked that out, or made a mistake.`] : [];
}
