/*
 * Turns what was recorded on a page into a Markdown report with fault counts. The builder first
 * keeps the latest faults, then splits them into requests and errors, and lists the latest of each
 * group through its own describing function. Sections with nothing in them are left out. Texts are
 * redacted before they are shortened, and that order must stay.
 */
import { redactSecrets } from "#common/guards/data-safety/redact-secrets.ts";
import { firstCharacters } from "#common/text/first-characters.ts";

export interface FlightRecorderFault {
  /**
   * The first two kinds are listed as requests, the other two as errors.
   */
  kind: "http_error" | "network_error" | "console_error" | "runtime_exception";
  /**
   * Without it, or with 0, the request is shown as NET_ERR.
   */
  statusCode?: number;
  method?: string;
  url?: string;
  errorText?: string;
  stackTrace?: string;
}

/** What was recorded on a page; lists have the oldest first. */
export interface FlightRecorderCapture {
  url?: string;
  title?: string;
  /**
   * In milliseconds; the time of the call when left out. It must be a valid date, since
   * toISOString throws on any other.
   */
  capturedAt?: number;
  laneName?: string;
  dhash?: string;
  faults?: readonly FlightRecorderFault[];
  recentDomActions?: readonly string[];
  domExcerpt?: string;
}

export interface FlightRecorderBugPacket {
  markdown: string;
  httpFaultCount: number;
  consoleFaultCount: number;
  /**
   * Counts the faults considered, at most 50. It can be more than the other two together when a
   * fault has a kind that belongs to neither group.
   */
  totalFaultCount: number;
}

/**
 * Headings count what was considered, not what is listed: with 41 requests among the last 50
 * faults, the heading says 41 and 15 lines follow.
 */
const [mostFaults, mostListed, mostActions] = [50, 15, 10];

/** A report that helps somebody else find out what is wrong with a page, without the secrets that its texts may hold. */
export function buildFlightRecorderBugPacket({
  url, title, capturedAt = Date.now(), laneName, dhash, faults, recentDomActions, domExcerpt = "",
}: FlightRecorderCapture): FlightRecorderBugPacket {
  // The lists have the oldest first, so a cut from the end keeps the latest. Anything that is not
  // an array counts as nothing recorded.
  const considered = Array.isArray(faults) ? (faults as FlightRecorderFault[]).slice(-mostFaults) : [];
  const http = considered.filter(({ kind }) => kind === "http_error" || kind === "network_error");
  const console = considered.filter(({ kind }) => kind === "console_error" || kind === "runtime_exception");
  const actions = Array.isArray(recentDomActions) ? (recentDomActions as string[]).slice(-mostActions) : [];
  // The closing empty string sets a blank line before the next section; an empty list gives no
  // heading either.
  const section = (heading: string, lines: readonly string[]) => (lines.length > 0 ? [heading, ...lines, ""] : []);
  const lines = [
    "## Flight Recorder Bug Packet",
    `- **Captured:** ${new Date(capturedAt).toISOString()}`,
    `- **Route:** \`${redactSecrets(url || "about:blank")}\` — ${redactSecrets(title || "Untitled Page")}`,
    ...(laneName ? [`- **Browser Lane:** ${laneName}`] : []),
    ...(dhash ? [`- **Visual dHash:** \`${dhash}\``] : []),
    `- **Fault Summary:** ${http.length} HTTP/Network fault(s) · ${console.length} Console/Runtime error(s)`,
    "",
    ...section(`### Failed Network & HTTP >= 400 Requests (${http.length})`, http.slice(-mostListed).map(describeRequest)),
    ...section(`### Console & Uncaught Runtime Exceptions (${console.length})`, console.slice(-mostListed).flatMap(describeError)),
    ...(considered.length === 0 ? ["_No HTTP >= 400, CORS, console.error, or uncaught exceptions recorded on this tab._", ""] : []),
    ...section(`### Last ${actions.length} DOM Actions`, actions.map((action) => `- ${start(action, 220)}`)),
    ...(domExcerpt.trim() ? ["### Visible DOM Excerpt", "```text", start(domExcerpt.trim(), 1200), "```"] : []),
  ];
  // The trim takes away the blank line that the last section leaves behind.
  return { markdown: lines.join("\n").trim(), httpFaultCount: http.length, consoleFaultCount: console.length, totalFaultCount: considered.length };
}

function describeRequest({ statusCode, method = "GET", url, errorText }: FlightRecorderFault): string {
  return `- \`${statusCode ? `HTTP ${statusCode}` : "NET_ERR"}\` \`${method}\` \`${start(url, 180)}\` — ${start(errorText, 160)}`;
}

function describeError({ kind, errorText, stackTrace }: FlightRecorderFault): string[] {
  // Redacted as a whole before it is split and cut, so that no key is broken up first. The lines
  // are joined because the stack stands in one code span: "one", "two", "three", "four" become
  // "one | two | three".
  const stack = redactSecrets(stackTrace).split(/\r?\n/).slice(0, 3).join(" | ");
  return [`- **${kind}:** ${start(errorText, 260)}`, ...(stackTrace ? [`  - Stack: \`${firstCharacters(stack, 260)}\``] : [])];
}

/** Cut first, half a key would stay, and look like none. */
function start(text: string | undefined, length: number): string {
  return firstCharacters(redactSecrets(text), length);
}
