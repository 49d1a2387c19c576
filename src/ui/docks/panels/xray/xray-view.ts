import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { webContentsIdOf } from "#agent/browser/page/script-methods.ts";
import type { Outcome } from "#common/operations/operation-types.ts";
import type { AnalysisServerStatus, AnalysisToolMatch, AppArchiveReport, ProgramReport, WebInspection } from "#common/operations/xray-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { getXrayMode } from "#conversation/limits/xray-mode.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { observable, type Observable } from "#platform/state/observable.ts";

const xrayTabs = ["tokens", "binary", "mcp"] as const;
export type XRayTab = (typeof xrayTabs)[number];

interface XRayView {
  tab: XRayTab;
  /** The program or file that is looked into. */
  targetPath: string;
  web: WebInspection | null;
  program: ProgramReport | null;
  archive: AppArchiveReport | null;
  tools: readonly AnalysisToolMatch[];
  /** What the last tool has told, and of which file. */
  output: { path: string; text: string } | null;
  serverStatus: AnalysisServerStatus | null;
  isScanning: boolean;
  isInspecting: boolean;
  isSearching: boolean;
  /** The tool at work. */
  runningTool: string | null;
  status: { tone: "done" | "waiting" | "running"; text: string } | null;
}

const captureWindowMs = 750;
const server = "vesk";

const view = observable<XRayView>({
  tab: "tokens", targetPath: "", web: null, program: null, archive: null, tools: [], output: null, serverStatus: null,
  isScanning: false, isInspecting: false, isSearching: false, runningTool: null, status: null,
});
/** What the panel shows. It stays while another tab of the dock is open. */
export const xrayView: Observable<XRayView> = view;

let scan: Promise<Outcome<WebInspection>> | null = null;

/** Of the page that the owner has in front of him. Whoever asks while a scan runs gets its answer. */
export function scanWebPage(): Promise<Outcome<WebInspection>> {
  scan ??= scanAnew().finally(() => (scan = null));
  return scan;
}

async function scanAnew(): Promise<Outcome<WebInspection>> {
  const inspect = getShellBridge()?.xrayInspectWeb;
  if (!inspect) {
    const error = "Web X-Ray needs the desktop shell.";
    warn(error);
    return { ok: false, error };
  }
  tell("running", "🔬 Attaching Ref-Counted CDP Session & scrubbing network/IndexedDB schemas...");
  change({ isScanning: true });
  const webContentsId = pageInFront() ?? (await dockedBrowserAgent.waitForNetworkAndDomIdle().then(pageInFront, pageInFront));
  const found = await inspect({ captureWindowMs, modeOverride: getXrayMode(), ...(webContentsId !== null && { webContentsId }) })
    .catch((error: unknown) => ({ ok: false as const, error: reasonOf(error, "Web X-Ray scan error.") }));
  change({ isScanning: false, ...(found.ok && { web: found }) });
  if (found.ok) {
    const [colors, entities, calls] = [found.designTokens.colors, found.erd.entities, found.apiExchanges].map(({ length }) => length);
    tell("done", `✅ Scanned ${found.pageTitle || "page"} (${colors} colors, ${entities} ERD entities, ${calls} scrubbed API calls).`);
  } else {
    warn(found.error || "Web X-Ray scan failed.");
  }
  return found;
}

/** Null as long as the dock, which may have been closed, still opens its pages. */
function pageInFront(): number | null {
  const { tabWebviews, ownersTabId, activeTabId } = dockedBrowserAgent;
  return webContentsIdOf(tabWebviews.get(ownersTabId || activeTabId) ?? null);
}

/** Of what the owner asks for while the same is still at work, the last is shown. */
const last = { inspection: 0, search: 0, call: 0 };

/** Finds the program, where only its name is given, and tells what it is built with. */
export async function inspectProgram(typed: string): Promise<void> {
  const shell = getShellBridge();
  const query = typed.trim();
  if (!shell?.xrayInspectDesktopBinary || !query) return;
  const inspection = ++last.inspection;
  tell("running", `🔬 Reading ${query} with the native PE and app archive analyzer...`);
  change({ isInspecting: true });
  const found = await shell.xrayResolveDesktopTarget?.({ query }).catch(() => undefined);
  const inspected = found?.ok === false ? found : await readProgram(found?.resolvedPath ?? query);
  if (inspection !== last.inspection) return;
  change({ isInspecting: false });
  if (!inspected.ok) return warn(inspected.error || "Binary inspection failed.");
  showProgram(inspected);
  // He may have begun to type the next one.
  change({ tab: "binary", ...(view.getState().targetPath === typed && { targetPath: inspected.targetPath }) });
  const { asarReport } = inspected;
  const archive = asarReport ? ` + sibling app.asar (${asarReport.parsedJsModules} JS modules)` : "";
  tell("done", `✅ Analyzed ${inspected.targetPath}${archive}.`);
}

async function readProgram(targetPath: string) {
  const inspected = await getShellBridge()?.xrayInspectDesktopBinary?.({ targetPath })
    .catch((error: unknown) => ({ ok: false as const, error: reasonOf(error, "Binary inspection error.") }));
  return inspected ?? { ok: false as const, error: "" };
}

function showProgram({ peReport: program = null, asarReport: archive = null }: { peReport?: ProgramReport | null; asarReport?: AppArchiveReport | null }): void {
  change({ program, archive });
}

/** Tools that describe files; all of them for no words. */
export async function searchTools(query: string): Promise<void> {
  const search = getShellBridge()?.mcpSearchTools;
  if (!search) return;
  const number = ++last.search;
  change({ isSearching: true });
  const found = await search({ server, query, limit: 8, modeOverride: getXrayMode() }).catch(asFailure);
  if (number !== last.search) return;
  change({ isSearching: false });
  void readServerStatus();
  if (!found.ok) return warn(found.error || "MCP search failed.");
  const { matches, serverInfo, totalSafeTools, blockedDynamicCount } = found;
  change({ tools: matches });
  tell("done", `🔌 Vesk v${serverInfo.version || "6.7"} Lazy Router: ${matches.length} matched (${totalSafeTools} safe static tools, ${blockedDynamicCount} frida/gdb tools hard-blocked).`);
}

export async function callTool({ name, requiredArgs: [argument = "path"] }: AnalysisToolMatch): Promise<void> {
  const call = getShellBridge()?.mcpCallTool;
  const path = view.getState().targetPath.trim();
  if (!path) return warn("Select or paste a target file path above first (.exe, .sqlite, .wasm, .apk).");
  if (!call) return;
  const number = ++last.call;
  tell("running", `🔌 Running ABI-safe Vesk static tool "${name}"...`);
  change({ runningTool: name });
  const answer = await call({ server, toolName: name, toolArgs: { [argument]: path }, modeOverride: getXrayMode() }).catch(asFailure);
  if (number !== last.call) return;
  change({ runningTool: null, output: { path, text: (answer.ok ? answer.outputText : answer.error) || JSON.stringify(answer, null, 2) } });
  void readServerStatus();
  if (answer.ok) tell("done", `✅ Vesk "${name}" completed in ${answer.durationMs}ms.`);
  else warn(answer.error || "Vesk static call blocked or failed.");
}

async function readServerStatus(): Promise<void> {
  const serverStatus = await getShellBridge()?.mcpGetStatus?.({ server }).catch(() => null);
  if (serverStatus?.ok) change({ serverStatus });
}

/** Takes over what the agent has inspected. */
export async function loadLatestReport(): Promise<void> {
  const report = await getShellBridge()?.xrayGetLatestReport?.().catch(() => null);
  if (report?.web) change({ web: report.web });
  const path = report?.desktopPe?.source ?? report?.asar?.asarPath;
  const { program, archive, isInspecting } = view.getState();
  const shown = program?.source ?? archive?.asarPath ?? "";
  // What the owner asks for himself is on its way.
  if (!path || path === shown || isInspecting) return;
  const inspection = last.inspection;
  const inspected = await readProgram(path);
  if (!inspected.ok || inspection !== last.inspection) return;
  showProgram(inspected);
  // The owner may have typed another.
  if (["", shown].includes(view.getState().targetPath)) change({ targetPath: path });
}

export function showXRayTab(tab: XRayTab): void {
  change({ tab });
}

/** Others open the panel at one of its tabs, or with a scan. */
export function answerXRayRequest(subTab: string | undefined, wantsScan = false): void {
  const tab = wantsScan ? "tokens" : xrayTabs.find((name) => name === subTab);
  if (tab) change({ tab });
  if (wantsScan) void scanWebPage();
}

export function typeTarget(targetPath: string): void {
  change({ targetPath });
}

export function dismissStatus(): void {
  change({ status: null });
}

function warn(text: string): void {
  tell("waiting", `⚠️ ${text}`);
}

function tell(tone: "done" | "waiting" | "running", text: string): void {
  change({ status: { tone, text } });
}

function change(changes: Partial<XRayView>): void {
  view.update((current) => ({ ...current, ...changes }));
}
