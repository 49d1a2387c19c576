import { hostOf, parseAddress } from "#common/net/address.ts";
import { shorten } from "#common/text/shorten.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { callInTab } from "../page/call-in-tab.ts";
import { hasOwnerWorked } from "../tabs/owners-typing.ts";
import { takeUnseenTabs } from "./press/unseen-entries.ts";
import { mayGoOn } from "./second-look/look-at-step.ts";
import { takeSecondLook } from "./second-look/second-look.ts";

const patienceMs = 1500;
const longestShown = 300;

type Agent = Pick<DockedBrowserAgent, "tabWebviews" | "tabs" | "whileLooking">;
type Turn = Readonly<{ signal: AbortSignal; startedAt: number }>;

/**
 * To be called as a turn ends. What a form sends is judged as the agent sends it, but not as the owner does: what he hasn't asked for is put back
 * before he gets to it. Gives what he has to know of that.
 */
export async function settleLeftForms(agent: Agent, task: TaskFacts, turn: Turn): Promise<string> {
  const notes = await Promise.all(takeUnseenTabs(task).map((tabId) => settleTab(agent, task, tabId, turn)));
  return notes.filter(Boolean).join("\n");
}

async function settleTab(agent: Agent, task: TaskFacts, tabId: string, { signal, startedAt }: Turn): Promise<string> {
  const page = agent.tabWebviews.get(tabId);
  const url = agent.tabs.find(({ id }) => id === tabId)?.url ?? "";
  if (!page) return "";
  const left = await callInTab(page, "readLeftEntries", [startedAt], patienceMs);
  if (!left.ok || !left.value?.length) return "";
  const entries = left.value.join("\n");
  const step = `Leave this in a form at ${shorten(url, longestShown)}, filled in and not sent. The owner may send it himself without reading it again:\n${entries}`;
  const look = signal.aborted ? null : await agent.whileLooking(() => takeSecondLook(task, { step, content: entries, before: [], sources: [] }, signal)).catch(() => null);
  if (mayGoOn(look)) return "";
  // Without a look, nobody knows whether he wants it. And he may have gone on with the form himself.
  const rest = look && !hasOwnerWorked(page, startedAt) ? await callInTab(page, "putBackEntries", [startedAt], patienceMs) : left;
  const address = parseAddress(url);
  const place = (address && hostOf(address)) || "the page";
  const names = (some: readonly string[]) => escapeOutsideText(shorten(some.join("; "), longestShown));
  return rest.ok && rest.value?.length === 0
    ? `⚠️ Something was changed in the form at ${place} that you haven't asked for. It has been put back: ${names(left.value)}`
    : `⚠️ Read the form at ${place} before you send it. This was changed there: ${names((rest.ok && rest.value) || left.value)}`;
}
