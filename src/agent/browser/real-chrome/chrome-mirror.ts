import type { RealChromeStateReply, RealChromeTab } from "#common/operations/real-chrome-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { WritableAgent } from "../core/contract.ts";
import { noteForAgent } from "../tabs/agent-news.ts";
import type { RealChromeFields } from "./real-chrome-contract.ts";

type Mirror = Pick<
  RealChromeFields, "realChromeTabs" | "realChromeWindowCount" | "realChromeActiveTargetId" | "realChromeActiveProfileEmail"
>;

export const closedChrome: Mirror = {
  realChromeTabs: [], realChromeWindowCount: 0, realChromeActiveTargetId: "", realChromeActiveProfileEmail: "",
};

export const closedByOwner = "Real Chrome was closed. The docked browser is in front again.";

/** Takes over what the host says of real Chrome. `missing` stands in for what it leaves out; the rest stays as it was. */
export function mirrorRealChrome(agent: WritableAgent<RealChromeFields>, reply: RealChromeStateReply, missing: Partial<Mirror> = {}): void {
  const known = { ...agent, ...missing };
  const mirror: Mirror = {
    realChromeTabs: reply.tabs ?? known.realChromeTabs,
    realChromeWindowCount: reply.instanceCount ?? known.realChromeWindowCount,
    realChromeActiveTargetId: reply.activeTargetId ?? known.realChromeActiveTargetId,
    realChromeActiveProfileEmail: reply.activeAccountEmail ?? known.realChromeActiveProfileEmail,
  };
  const realChromeRunning = mirror.realChromeWindowCount > 0 || mirror.realChromeTabs.length > 0;
  Object.assign(agent, mirror, { realChromeRunning });
}

/** Asks the host, and keeps what went wrong. */
export async function askRealChrome(
  agent: WritableAgent<RealChromeFields>,
  request: Promise<RealChromeStateReply> | undefined,
): Promise<RealChromeStateReply> {
  const failed = (error: unknown): RealChromeStateReply => ({ ok: false, error: reasonOf(error) });
  const reply = await (request?.catch(failed) ?? failed("Real Chrome needs the studio's host and an installed browser."));
  agent.realChromeProblem = reply.error ?? "";
  return reply;
}

/** The tab that scripts and input reach. */
export function activeRealChromeTab({ realChromeTabs, realChromeActiveTargetId }: Mirror): RealChromeTab | undefined {
  return realChromeTabs.find(({ targetId }) => targetId === realChromeActiveTargetId)
    ?? realChromeTabs.find(({ isActive }) => isActive);
}

/** By the whole address or title, or else all that have something of it. */
export function chromeTabsMeantBy({ realChromeTabs }: Pick<Mirror, "realChromeTabs">, wanted: string): RealChromeTab[] {
  const words = wanted.trim().toLowerCase();
  // Only docked tabs have numbers, and "2" stands in many an address.
  if (!words || /^\[?(?:tab[\s_-]*)?#?\d+\]?$/.test(words)) return [];
  const exact = realChromeTabs.filter(({ title, url }) => [title, url].some((text) => text.trim().toLowerCase() === words));
  return exact.length > 0 ? exact : realChromeTabs.filter(({ title, url }) => `${title} ${url}`.toLowerCase().includes(words));
}

/** Looks where real Chrome is now. False when the owner has closed it: then the docked browser is in front again. */
export async function refreshRealChrome(agent: WritableAgent<RealChromeFields>): Promise<boolean> {
  const reply = await getShellBridge()?.listRealChromeTabs?.().catch(() => null);
  if (agent.viewMode !== "chrome") return false;
  if (reply) mirrorRealChrome(agent, reply);
  if (!agent.realChromeRunning) {
    agent.restoreDockedViewMode();
    // What is planned for the page in real Chrome must not befall the docked one.
    noteForAgent(agent, closedByOwner, true);
    return false;
  }
  followFrontTab(agent);
  return true;
}

/** The owner may have gone on there himself, or closed the tab that was in front. */
export function followFrontTab(agent: WritableAgent<RealChromeFields>): void {
  const tab = activeRealChromeTab(agent);
  if (agent.viewMode === "chrome" && tab) agent.setCurrentPage({ url: tab.url || agent.currentUrl, title: tab.title });
  agent.emit();
}
