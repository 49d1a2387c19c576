import { buildScopeLockGuardScript } from "#conversation/limits/scope-lock-page-script.ts";
import { activeScopeLock } from "#conversation/limits/url-scope-lock.ts";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";

/** Keeps the links of a newly opened page inside the lock of the task. */
export function guardLinksInPage(agent: DockedBrowserAgent, page: DockedWebviewElement): void {
  if (activeScopeLock.getState()?.enabled) runGuard(agent, page);
}

/** Takes a new lock, or its end, to all open pages. Gives back what ends that. */
export function followScopeLock(agent: DockedBrowserAgent): () => void {
  return activeScopeLock.subscribe(() => {
    for (const page of agent.tabWebviews.values()) runGuard(agent, page);
  });
}

function runGuard(agent: DockedBrowserAgent, page: DockedWebviewElement): void {
  // A page that looks for robots gets no script.
  if (agent.isWebviewChallengeScreen(page)) return;
  const code = buildScopeLockGuardScript(activeScopeLock.getState());
  page.executeJavaScriptInIsolatedWorld(777, [{ code }]).catch(() => {});
}
