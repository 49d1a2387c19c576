import { hostOf, parseAddress } from "#common/net/address.ts";
import { shorten } from "#common/text/shorten.ts";
import { chatFact } from "#conversation/session/chat-fact.ts";
import type { KeptForLater } from "#common/operations/page-driver-operations.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { callInFrames } from "../page/call-in-frames.ts";
import { callInTab } from "../page/call-in-tab.ts";
import { webContentsIdOf } from "../page/script-methods.ts";
import { lastWorkOfOwner, noteLeftForOwner } from "../tabs/owners-typing.ts";
import { mayGoOn } from "./second-look/look-at-step.ts";
import { takeSecondLook } from "./second-look/second-look.ts";
import { takeUnseenPages } from "./unseen-entries.ts";

const patienceMs = 1500;
const longestShown = 300;

type Agent = Pick<DockedBrowserAgent, "tabWebviews" | "whileLooking">;
type Turn = Readonly<{ signal: AbortSignal; startedAt: number }>;

interface LeftPage {
  page: number;
  /** When the turn began that has worked there first. */
  startedAt: number;
}

/** What a corrected turn has left in pages, where the next one goes on with it. */
const leftToNext = chatFact<readonly LeftPage[]>([]);

/** To be called in place of `settleLeftForms` as the owner's correction ends a turn. */
export function leaveFormsToNext(task: TaskFacts, { startedAt }: Pick<Turn, "startedAt">): void {
  leftToNext.set(task.sessionId, takeLeftPages(task, startedAt));
}

function takeLeftPages(task: TaskFacts, startedAt: number): LeftPage[] {
  const pages = new Map(leftToNext.get(task.sessionId).map((left) => [left.page, left]));
  leftToNext.forget(task.sessionId);
  for (const page of takeUnseenPages(task)) pages.set(page, { page, startedAt: pages.get(page)?.startedAt ?? startedAt });
  return [...pages.values()];
}

/**
 * To be called as a turn ends. What a form sends is judged as the agent sends it, but not as the owner does: what he hasn't asked for is put back
 * before he gets to it. Gives what he has to know of that.
 */
export async function settleLeftForms(agent: Agent, task: TaskFacts, turn: Turn): Promise<string> {
  const notes = await Promise.all(takeLeftPages(task, turn.startedAt).flatMap(({ page, startedAt }) => (
    [settlePage(agent, task, page, { signal: turn.signal, startedAt }), settleKept(agent, task, page, turn)]
  )));
  return notes.filter(Boolean).join("\n");
}

/** An app that works offline first sends with its next page what a press has left in the browser, also where only the owner opens that. */
async function settleKept(agent: Agent, task: TaskFacts, page: number, { signal }: Turn): Promise<string> {
  const ask = async (verdict?: "wanted" | "unwanted") => (await getShellBridge()?.pageKeptUnseen?.({ webContentsId: page, verdict }).catch(() => [])) ?? [];
  const kept = await ask();
  if (kept.length === 0 || signal.aborted) return "";
  const content = kept.map(({ text }, index) => `${index + 1}. ${text}`).join("\n");
  const step = `Leave this in the browser for ${sitesOf(kept)}. A page there may send it to its server later, and then it is done:\n${content}`;
  const look = await agent.whileLooking(() => takeSecondLook(task, { step, content, before: [], sources: [] }, signal)).catch(() => null);
  const isWanted = mayGoOn(look);
  // Without a look, nobody knows whether he wants it.
  const left = await ask(isWanted ? "wanted" : look ? "unwanted" : undefined);
  if (isWanted) return "";
  return left.length === 0
    ? `⚠️ ${sitesOf(kept)} had kept something in the browser, to do it later. You haven't asked for it, so it is gone from there: ${contentsOf(kept)}`
    : `⚠️ ${sitesOf(left)} has kept this, and may send it as soon as you open or use it again. You haven't asked for it: take it back there first. ${contentsOf(left)}`;
}

function sitesOf(kept: readonly KeptForLater[]): string {
  return [...new Set(kept.map(({ site }) => site))].join(" and ");
}

function contentsOf(kept: readonly KeptForLater[]): string {
  return escapeOutsideText(shorten(kept.map(({ text }) => text.replace(/^A press has left this in /, "")).join("\n"), longestShown));
}

function nameOfPlace(url: string): string {
  const address = parseAddress(url);
  return (address && hostOf(address)) || "the page";
}

async function settlePage(agent: Agent, task: TaskFacts, page: number, { signal, startedAt }: Turn): Promise<string> {
  const documents = (await callInFrames(page, "readLeftEntries", [startedAt], patienceMs)).filter(({ value }) => value.length > 0);
  const left = documents.flatMap(({ value }) => value);
  const found = left.length > 0 && (await findPage(agent, page));
  if (!found) return "";
  const entries = left.join("\n");
  const step = `Leave this in a form at ${shorten(found.url, longestShown)}, filled in and not sent. The owner may send it himself without reading it again:\n${entries}`;
  const look = signal.aborted ? null : await agent.whileLooking(() => takeSecondLook(task, { step, content: entries, before: [], sources: [] }, signal)).catch(() => null);
  const docked = findDocked(agent, page);
  if (mayGoOn(look) && docked) noteLeftForOwner(docked);
  if (mayGoOn(look)) return "";
  const putBack = async ({ frame, value }: (typeof documents)[number]) => {
    const rest = await callInTab(page, "putBackEntries", [startedAt], patienceMs, frame);
    return rest.ok && rest.value ? rest.value : value;
  };
  // Without a look, nobody knows whether he wants it. And he may have gone on with the form himself.
  const isHis = !look || ((await findPage(agent, page))?.ownerWorkedAt ?? 0) >= startedAt;
  const rest = isHis ? left : (await Promise.all(documents.map(putBack))).flat();
  const place = nameOfPlace(found.url);
  const names = (some: readonly string[]) => escapeOutsideText(shorten(some.join("; "), longestShown));
  return rest.length === 0
    ? `⚠️ The form at ${place} is as it was before: what you haven't asked for is gone from it. Taken out: ${names(left)}`
    : `⚠️ Read the form at ${place} before you send it. This was changed there: ${names(rest)}`;
}

function findDocked({ tabWebviews }: Agent, id: number): DockedWebviewElement | undefined {
  return [...tabWebviews.values()].find((page) => webContentsIdOf(page) === id);
}

/** In the docked browser or the owner's own Chrome. */
async function findPage(agent: Agent, id: number): Promise<{ url: string; ownerWorkedAt: number } | undefined> {
  const docked = findDocked(agent, id);
  if (docked) return { url: docked.getURL(), ownerWorkedAt: lastWorkOfOwner(docked) };
  const chrome = await getShellBridge()?.listRealChromeTabs?.().catch(() => null);
  return chrome?.tabs?.find(({ webContentsId }) => webContentsId === id);
}
