import { hostOf, parseAddress } from "#common/net/address.ts";
import { shorten } from "#common/text/shorten.ts";
import { chatFact } from "#conversation/session/chat-fact.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { callInFrames } from "../page/call-in-frames.ts";
import { callInTab } from "../page/call-in-tab.ts";
import { webContentsIdOf } from "../page/script-methods.ts";
import { lastWorkOfOwner, noteLeftForOwner } from "../tabs/owners-typing.ts";
import { settleKept } from "./left-in-browser.ts";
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
    [settlePage(agent, task, page, { signal: turn.signal, startedAt }), settleKept(agent, task, page, turn.signal)]
  )));
  return notes.filter(Boolean).join("\n");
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
