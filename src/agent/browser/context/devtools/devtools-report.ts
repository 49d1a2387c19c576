import { redactSecrets } from "#common/guards/data-safety/redact-secrets.ts";
import type { DevToolsDiagnostic } from "./page-diagnostic.ts";

/** A page's diagnostic as the model reads it. `extraConsoleLines` were heard elsewhere, and may be of a load before. */
export function formatDevToolsDiagnosticReport(
  result: DevToolsDiagnostic | { error: string } | null,
  extraConsoleLines: readonly string[],
): string {
  if (!result || "error" in result) return `Chrome DevTools Inspection Error: ${result?.error || "Could not inspect page."}`;
  const { exceptions, networkCalls, slowResources, brokenImages, localKeys, sessionKeys } = result;
  const consoleLines = [...new Set([...(result.isRecorded ? [] : extraConsoleLines), ...result.consoleLogs])];
  const calls = networkCalls.map(({ method, url, status, ok, error, durationMs }) =>
    `[${method}] ${url} -> HTTP ${status} (${ok ? "OK" : error || "FAILED"}, ${durationMs}ms)`);
  const overflow = result.hasHorizontalOverflow ? "YES (Horizontal scrollbar detected!)" : "No";
  const sections = [
    "=== 🛠️ CHROME DEVTOOLS FULL QA DIAGNOSTIC REPORT ===",
    `Page: ${result.title} (${result.url})`,
    `Performance: DOMContentLoaded ${result.domContentLoadedMs}ms | Full Load ${result.loadCompleteMs}ms | JS Heap: ${result.jsHeapMemory} | DOM Nodes: ${result.totalDomNodes}`,
    `Layout & Accessibility Audit: Horizontal Overflow Bug: ${overflow} | Unlabeled Buttons/Links: ${result.unlabeledButtons} | Broken Images: ${brokenImages.join(", ") || "0"}`,
    result.overlayText && `⚠️ FRAMEWORK ERROR OVERLAY:\n${result.overlayText}`,
    section(`UNCAUGHT EXCEPTIONS (${exceptions.length})`, exceptions),
    section(`CONSOLE ERRORS & WARNINGS (${consoleLines.length})`, consoleLines),
    section(`NETWORK FETCH / XHR LOG (${calls.length})`, calls, "No fetch/XHR calls recorded since interceptor attached"),
    section("SLOW RESOURCES (>500ms)", slowResources),
    section("APPLICATION STORAGE KEYS", [
      `localStorage (${localKeys.length}): ${localKeys.join(", ") || "Empty"} | sessionStorage (${sessionKeys.length}): ${sessionKeys.join(", ") || "Empty"}`,
    ]),
  ];
  return withoutSecrets(sections.filter(Boolean).join("\n"));
}

/** Addresses and errors carry passwords, links that sign in and keys; their names are enough to find a fault. */
function withoutSecrets(report: string): string {
  return redactSecrets(report)
    .replace(/(:\/\/)[^\s/@]{1,200}@/g, "$1…@")
    .replace(/([?&#;][\w.%[\]-]{1,80}=)[^&#\s"'<>)]+/g, "$1…")
    // Built files have such names as well, and tell where the fault is.
    .replace(/\/(?=[\w%~-]*\d)[\w%~-]{20,}(?![\w%~-]|\.(?:[cm]?[jt]sx?|css|map|wasm|html?|vue|svelte|json|png|jpe?g|gif|svg|webp|woff2?)\b)/g, (part) => (isInWords(part) ? part : "/…"));
}

/** "/orders-of-customers-2024" and "/getCustomerOrders2", but no key: that has no words. */
function isInWords(part: string): boolean {
  const words = part.slice(1).split(/[-_~]|%20|(?<=[a-z])(?=[A-Z\d])|(?<=\d)(?=[A-Z][a-z])/).filter(Boolean);
  const short = words.filter((word) => /^[a-z]{1,2}$/i.test(word)).length;
  return words.every((word) => /^(?:[a-z]{1,14}|[a-z]?\d{1,8})$/i.test(word)) && short <= words.length / 3 && words.some((word) => /[aeiouy]/i.test(word));
}

function section(heading: string, lines: readonly string[], empty = "None"): string {
  return `\n--- ${heading} ---\n${lines.join("\n") || empty}`;
}
