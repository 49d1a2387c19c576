import { findSums } from "#common/guards/approvals/sums.ts";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { stepMark } from "#common/text/step-mark.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { ValueOf } from "../../../in-page/call-function.ts";
import type { DockedBrowserAgent } from "../../core/contract.ts";
import { callInPage } from "../../page/script-methods.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { pageInFront } from "../press/can-hold.ts";
import { pressOf } from "../press/press-of-step.ts";
import type { ToolStep } from "../tool-step.ts";

/** What the page has put in place of what stood there before the press: "" for what is as it was. */
export interface PlaceNow {
  headings: string;
  beside: string;
  /** What stands otherwise in its fields, one a line. Many a field is changed by the page as it is left. */
  entries: string;
  /** What stood chosen in an open list as Enter was pressed. */
  taken: string;
  /** What else it says now, wherever that stands. */
  said: string;
}

type Place = ValueOf<"readPlace">;

const patienceMs = 1000;
const longestSaid = 1500;

/** By step, what its page said as the last look at it began. */
const saidThen = new WeakMap<AgentAction, string>();

/**
 * A page may change under the pointer, as when a message comes in and its conversation opens: what it sends then is for somebody else than it was when the
 * step was aimed. Null where nothing has changed, or nobody can tell: of a page that waits to go on to another, only its text is known.
 */
export async function readPlaceNow(step: ToolStep, facts: StepFacts, sending: readonly HeldRequest[]): Promise<PlaceNow | null> {
  const { element, typedText, pageHeadings = "" } = facts;
  const now = await readPlace(step, facts, sending);
  if (!now) return null;
  saidThen.set(step.action, now.text);
  const unlike = (one: string, other: string) => (one === other ? "" : one);
  const told = element.surroundings.entries.split("\n");
  const isOwn = (entry: string) => entry === element.label || (typedText !== "" && entry.includes(typedText));
  const entries = pressOf(step.action) === "choose" ? "" : now.entries.split("\n").filter((entry) => !told.includes(entry) && !isOwn(entry)).join("\n");
  // What has only gone with its dialog is no change.
  const isShorter = now.isClosed && now.headings.split(" | ").every((heading) => pageHeadings.split(" | ").includes(heading));
  const before = textBefore(facts);
  const known = [before, element.surroundings.formText, element.button, element.beside, typedText].join("\n");
  const said = before === undefined ? "" : linesOnlyIn(now.text, known).join("\n").slice(0, longestSaid);
  const place = { said, headings: isShorter ? "" : unlike(now.headings, pageHeadings), beside: unlike(now.beside, element.beside), entries, taken: now.taken };
  return Object.values(place).some(Boolean) ? place : null;
}

/**
 * What a page has put in place of something that it said as the last look at a step began: "390 €" for "90 €", or another reader beside a talk. A list that
 * only grows replaces nothing.
 */
export async function changedSinceLook(step: ToolStep, facts: StepFacts, sending: readonly HeldRequest[]): Promise<string[]> {
  const before = saidThen.get(step.action) ?? textBefore(facts);
  const now = before === undefined ? null : await readPlace(step, facts, sending);
  return before === undefined || !now || linesOnlyIn(before, now.text).length === 0 ? [] : linesOnlyIn(now.text, before);
}

/** What the page said before the press. Of where a key was pressed, only a part was read. */
function textBefore({ element: { surroundings: { page = "", around = "" } } }: StepFacts): string | undefined {
  return [page, around].find((text) => text.includes(stepMark));
}

async function readPlace({ agent, action }: ToolStep, { element: { id } }: StepFacts, sending: readonly HeldRequest[]): Promise<Place | null> {
  const press = pressOf(action);
  const isSent = sending.some((request) => request.id > 0 && request.cause !== "link" && request.cause !== "redirect");
  if (!press || !isSent) return null;
  const leaving = await readLeaving(agent);
  if (leaving || !sending.every(({ cause }) => cause === "script" || cause === "counter")) return leaving;
  const read = await callInPage(agent, "readPlace", [press, id], { timeoutMs: patienceMs, frame: agent.lastElementFrames.get(id) ?? [] });
  return read.ok && read.value ? read.value : null;
}

async function readLeaving(agent: DockedBrowserAgent): Promise<Place | null> {
  const shell = getShellBridge();
  const webContentsId = shell?.pageSaidLeaving ? pageInFront(agent) : null;
  const text = webContentsId !== null && (await shell?.pageSaidLeaving?.({ webContentsId }));
  return text ? { headings: "", beside: "", entries: "", taken: "", isClosed: false, text } : null;
}

function linesOnlyIn(text: string, other: string): string[] {
  const known = new Set(["", ...other.split("\n").map(matterOf)]);
  return text.split("\n").filter((line) => !known.has(matterOf(line)));
}

/** Its words and sums: other numbers count and tell the time. A button may say that it is at work. */
function matterOf(line: string): string {
  const text = line.replace(/\[[^\]]*\]/g, " ").replace(/^\([^():]*: /, "");
  return [text.replace(/[^\p{L}]+/gu, "").toLowerCase(), ...findSums(text)].join(" ").trim();
}
