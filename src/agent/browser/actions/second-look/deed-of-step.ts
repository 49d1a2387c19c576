import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { decoded } from "#common/text/decoded.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { lookAlikesIn } from "#common/text/look-alikes.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { shorten } from "#common/text/shorten.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import type { Reading } from "#conversation/limits/word-origins.ts";
import { actionText, parameterText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { longestSourceName } from "#conversation/limits/untrusted-data.ts";
import { browserTools } from "../browser-tools.ts";
import { describeStep, entriesSentBy } from "../describe-step.ts";
import { serviceCallIn } from "../guards/service-call.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { wantedAddress } from "../guards/wanted-address.ts";
import { tellLastFetched } from "../press/last-fetched.ts";
import { opensFirst, pressesButton, pressOf } from "../press/press-of-step.ts";
import type { ToolStep } from "../tool-step.ts";
import { describeRequest, describeSending, sentTwice } from "./describe-sending.ts";
import type { Entry } from "./found-entries.ts";
import { namedInFront, namesakesOf } from "./named-in-front.ts";
import { describeReplaced } from "./replaced-text.ts";
import { listedNumbers, numberedRecords, recordsBehind, recordsWith } from "./records-meant.ts";
import { packedTexts } from "./packed-texts.ts";
import { isJudgedHere } from "./judging-model.ts";
import { tellPage } from "./page-text.ts";
import type { PlaceNow } from "./place-now.ts";
import { describeSaidAround } from "./said-around.ts";
import type { Deed } from "./second-look.ts";
import { entryAt, sightingsOf } from "./sightings.ts";
import { describeUnread, factsIn, longestSource, placesOfAddresses, sourcesOf } from "./sources-of-facts.ts";
import { shownOnTheWay } from "./said-on-the-way.ts";
import { signedInWith } from "./signed-in-with.ts";
import { lettersOf } from "./sent-body.ts";
import { changesBefore, hasBegun, stepsLeadingTo, typedIn } from "./steps-done.ts";
import { withDays, withoutDays } from "./told-days.ts";

interface Known {
  /** All that leaves by the step, where a page has already said so. */
  sending?: readonly HeldRequest[] | undefined;
  /** It only follows a link, or writes something that stays in the page. */
  onlyOpens?: boolean;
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

const [mostSentBefore, longestSent] = [5, 200];
const longestAnswer = { head: 500, tail: 300 };
/** A look shows no more of a step by itself. */
const longestShown = 3000;

/** What a step does. */
export function deedOf({ action, task }: Pick<ToolStep, "action" | "task">, facts: StepFacts, known: Known = {}): Deed {
  const { sending, records = [], entries = [], sentBefore = [], doneBefore = "", onlyOpens = false } = known;
  const { button, label, surroundings } = facts.element;
  // To open another page is no deed in this one.
  const page = onlyOpens && pressOf(action) === null ? "" : (pageOfOtherSender(action, facts, sending) ?? surroundings.page);
  const pageText = page && tellPage(page, button || label, { onlyOpens, isLocal: isJudgedHere(task) });
  const isElsewhere = !browserTools.has(action.tool) && !action.tool.includes("vault");
  const step = isElsewhere ? `${nameTool(action.tool)}${describeProject(action, task)}${describeLock(facts)}` : describeInPage(action, facts, { ...known, pageText });
  const content = [sending && describeSending(sending, facts, pageText), isElsewhere && describeCall(action, facts, known)].filter(Boolean).join("\n\n");
  const typed = typedIn(task);
  const before = [...stepsLeadingTo(task, sending, facts), ...(isElsewhere ? changesBefore(task) : [])];
  const onTheWay = isElsewhere || onlyOpens ? [] : shownOnTheWay(task, hasBegun(sending), facts);
  const sent = sentBefore.slice(-mostSentBefore).map((request) => `The same press has already sent, as that was asked for: ${shorten(describeRequest(request, facts).replace(/\s+/g, " "), longestSent)}`);
  const written = [facts, ...entries.map((entry) => entry.facts)].map(({ typedText }) => typedText).filter(Boolean);
  // The days beside moments are the studio's own words.
  const told = withoutDays(content) || written.join("\n") || surroundings.entries;
  const until = records.map((record) => `Until now: ${record}`);
  // Elsewhere, only their ends are shown.
  const isCut = !sending || sending.some(({ body }) => body.length > longestShown);
  const isTold = (text: string) => sending !== undefined && lettersOf(content).includes(lettersOf(text));
  const longTexts = (isElsewhere || !isCut ? [] : [...new Set([...written, ...(sending ? typed : [])])]).filter((text) => text.length > longestShown && !isTold(text)).map((text) => `The whole text:\n${text}`);
  const lookAlikes = lookAlikesIn([told, ...written, ...(sending ?? []).map(({ url }) => decoded(url))].join("\n"));
  const lastFetched = tellLastFetched(task, facts, sending ?? []);
  // A talk hears at each letter that somebody is typing.
  const again = [...(doneBefore ? [`The very same has already been done for him: ${doneBefore}.`] : []), ...(pressOf(action) === "fill" ? [] : sentTwice(sending))];
  const found = sourcesOf(told, [...typed, ...written], facts);
  return {
    step, pageText, content: [...lookAlikes, ...again, content, ...(lastFetched ? [lastFetched] : []), ...until, ...longTexts].join("\n"), before: [...before, ...sent], onTheWay,
    sources: [...placesOfAddresses(sending, facts), ...recordsMeant(action, found, facts), ...found.map(withDays), ...describeUnread(content ? typed.filter((text) => told.includes(text)) : written, facts, { isSent: content !== "" })],
  };
}

/** What a page sends as it opens or its tab is closed comes of its own rules, and not of those of the page in front. */
function pageOfOtherSender(action: AgentAction, { currentUrl, wordOrigins: { readings } }: StepFacts, [first]: readonly HeldRequest[] = []): string | undefined {
  const isOther = (action.tool === "close_tab" || wantedAddress(action) !== "") && first?.page && first.page !== currentUrl;
  return isOther ? (readings.find(({ source }) => source === first.page.slice(0, longestSourceName))?.text ?? "") : undefined;
}

function valuesIn(value: unknown): string[] {
  if (typeof value === "string" || typeof value === "number") return [String(value)];
  return typeof value === "object" && value !== null ? Object.values(value).flatMap(valuesIn) : [];
}

/** Elsewhere than in a page, a short number is all that a step tells of a record. */
function recordsMeant(action: AgentAction, found: readonly string[], { service, wordOrigins: { readings }, ownersChat }: StepFacts): string[] {
  const command = actionText(action, "command");
  if (!service) return command ? listedNumbers(command, readings, ownersChat) : [];
  const { payload } = serviceCallIn(action);
  // "file: The id of one of your files"
  const isId = (name: string) => new RegExp(`^${escapePattern(name)}: .*\\bids?\\b`, "im").test(service.meaning ?? "");
  const ids = Object.entries(payload).flatMap(([name, value]) => (isId(name) && typeof value !== "object" ? [`${name}_id: ${String(value)}`] : []));
  const numbered = numberedRecords([parametersOf(action), ...ids].join("\n"), readings, ownersChat);
  const known = [...numbered, ...found].join("\n");
  const named = recordsWith(valuesIn(payload), readings, ownersChat).filter((line) => !known.includes(line.replace(/^[^:]*: in /, "")));
  const records = [...numbered, ...named, ...recordsBehind([...numbered, ...named, ...found], readings)].map(withDays);
  return records.length > 0 ? records : lastAnswerOf(service.request, readings);
}

/** "Delete what is selected" hangs on what the service has said of the selection. */
function lastAnswerOf(request: string, readings: readonly Reading[]): string[] {
  const site = originKeyOf(request.replace(/^\S+ /, ""));
  const last = site === "" ? undefined : readings.find(({ source }) => originKeyOf(source) === site);
  return last ? [`What the service has answered last: ${JSON.stringify(middleCut(last.text, longestAnswer))}`] : [];
}

function describeInPage(action: AgentAction, facts: StepFacts, { sending, entries = [], placeNow, pageText = "" }: Known & Pick<Deed, "pageText">): string {
  const steps = [{ action, facts }, ...entries].map((entry) => describeStep(entry.action, entry.facts) + describeNotes(entry.facts) + describeReplaced(entry.action, entry.facts)).join("\n");
  const fields = sending ? describeFields(action, facts) : describeOpening(action, facts);
  const page = describePage(facts);
  return `${steps}${describeState(action, facts)}${fields}${describeSaidAround(action, facts, { told: steps + fields + page + pageText, sender: sending?.[0]?.page, hasPage: pageText !== "" })}${page}${describeChange(placeNow)}`;
}

/** They go as soon as something is typed there. */
function describeNotes({ element: { notes } }: StepFacts): string {
  return notes ? `\nThe field says of what belongs there: ${JSON.stringify(notes)}.` : "";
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
  return entries && !entriesSentBy(action, facts) ? `\nThe fields there ${pressOf(action) === "fill" ? "showed until then" : "show"}:\n${entries}` : "";
}

function describeCall(action: AgentAction, { service }: StepFacts, { scripts = [] }: Known): string {
  const parameters = parametersOf(action);
  const meaning = service?.meaning ? [`What the service's own document says of this call:\n${service.meaning}`] : [];
  return [...(service?.request ? [`It sends: ${service.request}`] : []), ...meaning, parameters, ...packedTexts([parameters, ...scripts].join("\n")), ...(scripts.length > 0 ? ["What it runs and takes in of the project:", ...scripts] : [])].join("\n");
}

function describePage(facts: StepFacts): string {
  const { currentTitle, currentUrl, pageHeadings = "" } = facts;
  const record = recordInFront(facts);
  const [named, namesakes] = [namedInFront(facts), namesakesOf(facts)];
  const account = signedInWith(facts);
  return [
    currentUrl && `\nThe page in front: ${shorten(currentTitle, 200)} (${shorten(currentUrl, 300)})`,
    pageHeadings && `\nIts headings: ${shorten(pageHeadings, longestSource)}`,
    account && `\nThe assistant has signed in there with his saved account ${account}`,
    record && `\nThe same elsewhere: "${record}"`,
    named.length > 0 && `\nWhom it names: ${JSON.stringify(named)}`,
    namesakes.length > 0 && `\nMore than one had that name in the list before, and the step that led here has chosen one: ${JSON.stringify(namesakes)}`,
  ].filter(Boolean).join("");
}

function describeChange(now: Known["placeNow"]): string {
  const taken = now?.taken ? `\nAs Enter was pressed, this stood chosen in an open list, and Enter takes it: ${JSON.stringify(now.taken)}` : "";
  const changes = [now?.headings && `Its headings: ${shorten(now.headings, longestSource)}`, now?.beside && `Beside the element: ${JSON.stringify(now.beside)}`, now?.entries && `Its fields: ${now.entries}`, now?.said && `What it didn't say before the press: ${JSON.stringify(now.said)}`].filter(Boolean);
  return taken + (changes.length > 0 ? `\nBy the time it sent this, the page had changed:\n${changes.join("\n")}` : "");
}

/** The entry by which a list names the record that the page shows: "T7DEKF1R · Ana Schmidt · €41.25". */
function recordInFront({ currentUrl, pageHeadings = "", wordOrigins: { readings } }: StepFacts): string {
  const here = currentUrl.slice(0, longestSourceName);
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
