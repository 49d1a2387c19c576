import { buildScopeLockGuardScript } from "#conversation/limits/scope-lock-page-script.ts";
import { getActiveScopeLock, scopeLocks, type ScopeLock } from "#conversation/limits/url-scope-lock.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { isAgentsPage } from "./front-tab.ts";

/** The lock that each page keeps its links to. */
const locks = new WeakMap<DockedWebviewElement, ScopeLock>();

/** Keeps the links of a newly loaded page inside the lock of the task. */
export function guardLinksInPage(agent: DockedBrowserAgent, page: DockedWebviewElement): void {
  locks.delete(page);
  guardLinks(agent, page);
}

/** Takes a lock, or its end, to all open pages. Gives back what ends that. */
export function followScopeLock(agent: DockedBrowserAgent): () => void {
  const follow = () => {
    for (const page of agent.tabWebviews.values()) guardLinks(agent, page);
  };
  const stops = [scopeLocks.subscribe(follow), chatStore.subscribe(follow), agent.subscribe(follow)];
  return () => {
    for (const stop of stops) stop();
  };
}

/** The border is the agent's: the owner follows any link in his own page, and in all of them once the task has ended. */
function guardLinks(agent: DockedBrowserAgent, page: DockedWebviewElement): void {
  const active = getActiveScopeLock();
  const lock = active?.enabled && isAgentsPage(agent, page) ? active : undefined;
  // A page that looks for robots gets no script.
  if (locks.get(page) === lock || agent.isWebviewChallengeScreen(page)) return;
  if (lock) locks.set(page, lock);
  else locks.delete(page);
  page.executeJavaScriptInIsolatedWorld(777, [{ code: buildScopeLockGuardScript(lock ?? null) }]).catch(() => {});
}
