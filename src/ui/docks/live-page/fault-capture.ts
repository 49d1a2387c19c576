import { redactSecrets } from "#common/guards/data-safety/redact-secrets.ts";
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import type { DockedWebviewEvents } from "#platform/docked-webview/docked-webview-element.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { getCardContext, patchActiveVisualCard, setActiveVisualCard } from "#workbench/card-context/card-context-store.ts";

const longestMessage = 260;
/** So development servers tell, before it is drawn anew, that a page goes on with other code. */
const renewal = /^\[(?:vite\] hot updated|Fast Refresh\] rebuilding|webpack-dev-server\] App updated)/;
/** A page that fails in a loop would keep all windows busy with its card. */
const shortestPauseMs = 500;
let lastTime = -shortestPauseMs;
/** Notes the newest of those that came too soon. */
let timer: ReturnType<typeof setTimeout> | undefined;
/** What was heard last is more than a warning. */
let isError = false;

export function noteConsoleMessage({ level, message, source, line }: DockedWebviewEvents["console-message"]): void {
  if (renewal.test(message)) return forgetFault();
  if ((level !== "warning" && level !== "error") || !message) return;
  // Frameworks warn after each error that the page should deal with errors.
  if (level === "warning" && isError && getCardContext().activeCard?.hasRuntimeFault) return;
  isError = level === "error";
  const text = firstCharacters(message, longestMessage);
  noteFault(source ? `${text} (${source}:${line})` : text, text);
}

export function noteFailedLoad({ url, error }: DockedWebviewEvents["did-fail-load"]): void {
  const summary = `Page load error: ${error} @ ${url}`;
  noteFault(summary, summary);
}

/** Another page may be better. */
export function forgetFault(): void {
  clearTimeout(timer);
  lastTime = -shortestPauseMs;
  if (getCardContext().activeCard?.hasRuntimeFault) patchActiveVisualCard({ hasRuntimeFault: false, lastFaultSummary: null });
}

function noteFault(summary: string, summaryOfNewCard: string): void {
  clearTimeout(timer);
  const { activeCard } = getCardContext();
  const lastFaultSummary = scrubSensitiveText(redactSecrets(activeCard ? summary : summaryOfNewCard)).scrubbedText;
  if (activeCard?.hasRuntimeFault && activeCard.lastFaultSummary === lastFaultSummary) return;
  const now = performance.now();
  const pauseMs = lastTime + shortestPauseMs - now;
  if (pauseMs > 0) {
    // By then, the owner may have moved to another section or project.
    const projectId = projectOnScreen()?.id;
    timer = setTimeout(() => {
      if (projectOnScreen()?.id === projectId && getCardContext().activeCard?.cardId === activeCard?.cardId) noteFault(summary, summaryOfNewCard);
    }, pauseMs);
    return;
  }
  lastTime = now;
  const fault = { hasRuntimeFault: true, lastFaultSummary };
  if (activeCard) patchActiveVisualCard(fault);
  else setActiveVisualCard({ cardId: "card_live_fault", slug: "live-page", title: "Live Page", route: "/", status: "needs_testing", progressPct: 80, files: [], ...fault });
}
