/*
 * Inspects a web page in the agent's browser and gives the model a digest of it. The page is first
 * brought up or opened, then the shell's inspection and a script in the page run side by side.
 * What they find goes two ways: into the chat's captures and target, and into the digest. Colours,
 * fonts and measures are kept with the capture in either case, but stand in the digest only in the
 * mode "ui_clone_extend".
 */
import type { WebInspection } from "#common/operations/xray-operations.ts";
import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import { oneLine } from "#common/text/one-line.ts";
import { getXrayMode } from "#conversation/limits/xray-mode.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { PageScriptAnswer } from "#platform/page-script/to-page-script.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { announceXRayReport, getXRayTarget, keepXRayTarget } from "./inspected-target.ts";
import { pageSurfaceProbeScript, type PageSurfaceSnapshot } from "./page-surface-probe.ts";
import { keepReconCapture } from "./recon-digest.ts";
import { featuresOfPage, findingsOfPage, lookOfPage, viewOf } from "./web-findings.ts";
import { asOutsideDigest, type XRayContext } from "./xray-context.ts";
import type { XRayFeature } from "./xray-proposal.ts";

interface WebXRayContext extends XRayContext {
  getCurrentUrl(): string;
  navigateToUrl(url: string, options?: { explicitBrowser?: "docked" }): Promise<{ ok: boolean; error?: string }>;
  /** Of the tab in which the agent works, which needn't be the one on screen. */
  getActiveWebviewId(): number | undefined;
  focusTabMatchingPromptDomain(): number | undefined;
  execScriptInPage(script: string): Promise<unknown>;
}

const captureWindowMs = 750;

/** How a web page is made: for the model in words, for the owner in the X-Ray panel. */
export async function inspectWebTarget(action: AgentAction, context: WebXRayContext): Promise<string> {
  const { signal, task } = context;
  const inspect = context.getShellBridge()?.xrayInspectWeb;
  if (!inspect) return "❌ Web X-Ray Inspector requires the desktop runtime.";
  const problem = await showPage(actionText(action, "url").trim(), context);
  signal.throwIfAborted();
  if (problem) return problem;

  // Asked after showPage, which may have moved the work to another tab or page.
  const webContentsId = context.getActiveWebviewId();
  // Neither failure throws: the inspection turns into an answer with ok false, and the surface
  // into null, which merely leaves some lines out of the digest.
  const [page, surface] = await Promise.all([
    // The look is told apart, for it may not always be taken over.
    inspect({ captureWindowMs, modeOverride: "clean_room_spec", ...(webContentsId !== undefined && { webContentsId }) }).catch(asFailure),
    readSurface(context),
  ]);
  signal.throwIfAborted();
  announceXRayReport("web", task.sessionId);
  if (!page.ok) return `⚠️ X-Ray Web Inspection failed: ${page.error || "The page gave no answer"}`;
  const goingOn = keepFindings(page, surface, context);

  const { tabsAndFilters = [], tableColumns = [], kpiCardLabels = [], primaryActions = [] } = surface ?? {};
  const look = lookOfPage(page.designTokens);
  const found = [
    `• Title: ${page.pageTitle}`,
    `• Page: ${page.pageUrl}`,
    ...findingsOfPage(page).map((line) => `• ${line}`),
    tableColumns.length > 0 && `• Columns: ${tableColumns.join(" | ")}`,
    tabsAndFilters.length > 0 && `• Tabs and filters: ${tabsAndFilters.join(" | ")}`,
    kpiCardLabels.length > 0 && `• Cards: ${kpiCardLabels.join(" | ")}`,
    primaryActions.length > 0 && `• Buttons: ${primaryActions.join(" | ")}`,
    ...(getXrayMode() === "ui_clone_extend" ? look.map((line) => `• ${line}`) : []),
  ];
  return [
    "=== 🔬 X-RAY WEB DIGEST ===",
    asOutsideDigest(found, page.pageUrl, context),
    getXrayMode() === "clean_room_spec" && "• Colours, fonts and measures are left out in Clean-Room mode. The owner sees them in the X-Ray panel.",
    "• Synced the full report to the right-side 🔬 X-Ray panel.",
    goingOn,
  ].filter(Boolean).join("\n");
}

/** Gives what the model reads where there is no page to inspect. */
async function showPage(wanted: string, context: WebXRayContext): Promise<string | null> {
  // Without a wanted address the matching tab is focused first, so that the address read below can
  // be that of this tab.
  const isThere = (wanted ? context.getActiveWebviewId() : context.focusTabMatchingPromptDomain()) !== undefined;
  const address = wanted || context.getCurrentUrl();
  if (!address || address === "about:blank") return '⚠️ No page is open. Name the one that you want to inspect as "url".';
  // A page that is already open isn't loaded again; null tells the caller to go on.
  if (isThere && normalizeUrlForComparison(address) === normalizeUrlForComparison(context.getCurrentUrl())) return null;
  const opened = await context.navigateToUrl(address, { explicitBrowser: "docked" });
  return opened.ok ? null : `❌ ${address} could not be opened: ${opened.error ?? "it gives no answer"}`;
}

async function readSurface({ execScriptInPage }: WebXRayContext): Promise<PageSurfaceSnapshot | null> {
  const answer = (await execScriptInPage(pageSurfaceProbeScript).catch(() => null)) as PageScriptAnswer<PageSurfaceSnapshot> | null;
  return answer?.ok ? (answer.value ?? null) : null;
}

/**
 * Keeps the page twice: as a capture of one view, and as the target of the chat, which stands for
 * the whole site. The text returned is what the digest ends with.
 */
function keepFindings(page: WebInspection, surface: PageSurfaceSnapshot | null, { task }: WebXRayContext): string {
  const { sessionId, project } = task;
  const { pageUrl, frameworks, cleanRoomSpecMarkdown } = page;
  const findings = findingsOfPage(page);
  const label = surface?.activeHeading || page.pageTitle;
  // Replaces an earlier capture with the same full address; one that differs in its query stands
  // beside it.
  keepReconCapture(sessionId, {
    slug: viewOf(page), label, url: pageUrl, compactSummary: oneLine([label, ...findings].join(". ")),
    specification: cleanRoomSpecMarkdown, look: lookOfPage(page.designTokens),
  });
  // The host, with its port if that isn't the default, has to stay the label:
  // scope-specification.ts finds the captures of a target by comparing their hosts with it.
  const { host: targetLabel, origin, pathname } = new URL(pageUrl);
  // Read before the new target is kept, and used only when the host is the same: another site
  // starts with an empty list.
  const earlier = getXRayTarget(sessionId);
  return keepXRayTarget({
    sessionId, targetKind: "web_app", targetLabel,
    // What follows may hold the key to a session, and the chat keeps this.
    targetUrlOrPath: origin + pathname,
    detectedFrameworkOrStack: frameworks.join(", ") || "Web app",
    findingsSummary: findings.join("\n"),
    // A site is often looked at page by page, and all of them count.
    features: mergeFeatures(earlier?.targetLabel === targetLabel ? earlier.features : [], featuresOfPage(page, surface)),
    capturedAt: Date.now(),
  }, project);
}

/**
 * Joins by id: the newer finding gives label and category, and the descriptions are put together.
 * A known id keeps its place in the order, and new ones follow.
 */
function mergeFeatures(earlier: readonly XRayFeature[], found: readonly XRayFeature[]): XRayFeature[] {
  const known = new Map(earlier.map((feature) => [feature.id, feature]));
  for (const feature of found) {
    const before = known.get(feature.id)?.description ?? "";
    const isSaid = before.includes(feature.description);
    // "Fields: id" followed by "Fields: id, name" leaves the longer one, while "Fields: name"
    // after "Fields: id" gives "Fields: id; Fields: name". Where the earlier text already holds
    // the new one, it stays as it was.
    known.set(feature.id, { ...feature, description: isSaid ? before : [feature.description.includes(before) ? "" : before, feature.description].filter(Boolean).join("; ") });
  }
  return [...known.values()];
}
