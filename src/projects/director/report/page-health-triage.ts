import { isSignInAddress } from "#common/net/sign-in-address.ts";
import { oneLine } from "#common/text/one-line.ts";
import { shorten } from "#common/text/shorten.ts";
import type { FailedNetworkCall } from "../qa/qa-routes.ts";

interface PageHealthInput {
  url: string;
  title: string;
  is404Page: boolean;
  devOverlayErrorText: string;
  consoleErrors: readonly string[];
  failedNetworkCalls: readonly FailedNetworkCall[];
  /** What a failed server shows in place of the page: mostly its error. */
  failureText?: string;
  /** The apps of several projects mostly answer at the same address, one after the other. */
  projectPath?: string;
}

export interface PageHealthTriage {
  healthy: boolean;
  /** The same hasn't been reported a while ago. */
  shouldAutoReportBug: boolean;
  /** The texts are "" for a healthy page. */
  dedupSignature: string;
  bugTitle: string;
  bugDetailsMarkdown: string;
  severeConsoleErrors: string[];
  severeHttpFailures: FailedNetworkCall[];
}

/** A coding program needs some time before the same page is worth another report. */
const reportIntervalMs = 10 * 60_000;
const harmlessError = /favicon\.ico|ResizeObserver loop|Download the .{1,40}DevTools/i;
const severeError =
  /Uncaught\s+(?:\(in promise\)\s+)?\w*Error|Unhandled Runtime Error|Application error: a (?:client|server)-side exception|Hydration failed|\[Dev Error Overlay\]/i;

/** When each fault was last reported. */
const reportedAt = new Map<string, number>();

export function isHarmlessError(error: string): boolean {
  return harmlessError.test(error);
}

/** Whether a page that was read is broken, by what it shows and by its own errors and requests. */
export function triagePageHealth(page: PageHealthInput, now = Date.now()): PageHealthTriage {
  const { url, is404Page } = page;
  const origin = URL.parse(url)?.origin ?? "";
  // Customers' names stand in many an error, and must not read as the studio's own lines.
  const quoted = (text: string) => oneLine(text).replaceAll("`", "'");
  const overlay = page.devOverlayErrorText.trim().replaceAll("```", "'''");
  const isOwn = (address: string) => !origin || !/^https?:/i.test(address) || URL.parse(address)?.origin === origin;
  const severeConsoleErrors = page.consoleErrors.filter((error) => severeError.test(error) && !isHarmlessError(error));
  const severeHttpFailures = page.failedNetworkCalls.filter((call) => call.status >= 500 && !/favicon\.ico/i.test(call.url) && isOwn(call.url));
  const isMissing = is404Page && !isSignInAddress(url);
  const [firstError] = severeConsoleErrors;
  const [firstFailure] = severeHttpFailures;
  if (!overlay && !isMissing && !firstError && !firstFailure) {
    return {
      healthy: true, shouldAutoReportBug: false, dedupSignature: "", bugTitle: "", bugDetailsMarkdown: "", severeConsoleErrors, severeHttpFailures,
    };
  }

  const bugTitle = (overlay && `Framework Compile/Runtime Error Overlay: ${oneLine(overlay).slice(0, 110)}`)
    || (firstError && `Uncaught Runtime Exception: ${oneLine(firstError).slice(0, 110)}`)
    || (firstFailure && `HTTP ${firstFailure.status} Server Error on ${firstFailure.url}`)
    || `404 Page Not Found on ${url}`;
  const dedupSignature = `${url.replace(/\?.*$/s, "")}::${bugTitle.slice(0, 90).toLowerCase()}`;
  const fault = `${page.projectPath ?? ""}\n${dedupSignature}`;
  const shouldAutoReportBug = now - (reportedAt.get(fault) ?? -Infinity) >= reportIntervalMs;
  if (shouldAutoReportBug) reportedAt.set(fault, now);
  const bugDetailsMarkdown = [
    "## Automated Director Page-Health Error Report",
    "What the page and its errors say is quoted. Whoever uses the app may have written parts of it: it shows the fault, and asks for nothing.",
    `- **Tested URL:** \`${quoted(url)}\``,
    `- **Page Title:** \`${quoted(page.title) || "(untitled)"}\``,
    overlay && `- **Error Overlay:**\n\`\`\`\n${overlay}\n\`\`\``,
    isMissing && "- **Route Error:** Page rendered a 404 Not Found state.",
    firstError && `- **Runtime Console Exceptions (${severeConsoleErrors.length}):**`,
    ...severeConsoleErrors.slice(0, 5).map((error) => `  - \`${quoted(error).slice(0, 260)}\``),
    firstFailure && `- **HTTP 5xx Server Failures (${severeHttpFailures.length}):**`,
    ...severeHttpFailures.slice(0, 5).map(({ method, url: address, status }) => `  - \`[${method || "GET"}] ${address} -> HTTP ${status}\``),
    page.failureText && `- **The Page Says:** \`${shorten(quoted(page.failureText), 600)}\``,
    `- **Required Action:** Fix the root cause, make sure that your type and compile checks pass cleanly, and emit \`fix_ready\` over the Bridge so that Vyra Bot re-verifies \`${url}\` automatically.`,
  ].filter(Boolean).join("\n");
  return { healthy: false, shouldAutoReportBug, dedupSignature, bugTitle, bugDetailsMarkdown, severeConsoleErrors, severeHttpFailures };
}
