/*
 * Holds the rows for the slash commands and runs the chosen one by its name. `runSlashCommand`
 * looks the name up in a map, waits for the action and hands back its text as the notice. The
 * actions switch the execution mode, send window events or call the shell, and those that need the
 * shell first check that the operation is there. The answers about checkpoints, files and the
 * analysis server are told apart by their `ok`, with a rejected call turned into a failed answer.
 */
import type { AnalysisServerStatus } from "#common/operations/xray-operations.ts";
import { setExecutionMode } from "#conversation/limits/execution-mode.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { activeProject } from "../context/active-project.ts";
import type { ComposerSuggestion } from "./composer-token.ts";
import { forgetRepoFiles } from "./repo-file-list.ts";

export interface SlashCommandResult {
  handledLocally: true;
  /** For the line above the composer. */
  noticeText: string;
}

export const planNotice = "🧭 Switched to Plan (Read-Only) Mode — mutating tools and out-of-scope clicks are blocked.";

/**
 * A name added here needs an entry in `actions` too, or picking it compacts the chat.
 */
export const slashSuggestions: readonly ComposerSuggestion[] = [
  command("plan", "Only read and plan, change nothing", "🧭 MODE"),
  command("act", "Work freely again", "⚡ MODE"),
  command("compact", "Shorten what this chat remembers", "🧠 CHAT"),
  command("checkpoint", "Save the project as it is now", "⏪ GIT"),
  command("graph", "Read the project's files again", "🕸️ FILES"),
  command("inspect", "Take a web page or program apart", "🔬 X-RAY"),
  command("mcp", "Tools for static analysis", "🔌 MCP"),
];

/**
 * Given as the error of a failed answer, so it appears behind the usual words for a failure.
 */
const noProject = "No project is open. Open or create one first.";

/** Each gives its notice. */
const actions = new Map<string, () => Promise<string> | string>([
  ["plan", startPlanning],
  ["act", startActing],
  ["checkpoint", saveCheckpoint],
  ["graph", readRepoAnew],
  ["inspect", inspect],
  ["mcp", showAnalysisServer],
]);

/** Runs a command by its name, in lower case and without the slash. */
export async function runSlashCommand(name: string): Promise<SlashCommandResult> {
  // "compact" has no entry of its own and gets here as the fallback, like a name that isn't known.
  // A map finds nothing for "constructor", where a plain object would give what it inherits. The
  // `await` takes plain strings as well as promises.
  const noticeText = await (actions.get(name) ?? compact)();
  return { handledLocally: true, noticeText };
}

function command(name: string, subtitle: string, badge: string): ComposerSuggestion {
  // The payload is the bare name that `runSlashCommand` looks up: "plan" gets the token "/plan"
  // and the id "slash:plan".
  return { id: `slash:${name}`, kind: "slash", token: `/${name}`, title: `/${name}`, subtitle, badge, payload: name };
}

function startPlanning(): string {
  setExecutionMode("plan");
  return planNotice;
}

function startActing(): string {
  setExecutionMode("act");
  return "⚡ Switched to Act Mode — autonomous coding & browser execution enabled.";
}

function compact(): string {
  sendWindowEvent("daravor-compact-session-context");
  return "🧠 Context compaction triggered — older turns trimmed while <pinned_task_ledger> state remains locked.";
}

async function saveCheckpoint(): Promise<string> {
  // Undefined both without a shell and with one that lacks the operation; either way the dock
  // stays closed.
  const create = getShellBridge()?.checkpointCreate;
  if (!create) return "⚠️ Git checkpoints need the desktop shell.";
  const { path: cwd } = activeProject();
  // A missing project and a rejected call take the same shape as a refusal by the shell, so one
  // check of `ok` covers all three.
  const saved = cwd ? await create({ cwd, label: "slash-checkpoint" }).catch(asFailure) : asFailure(noProject);
  // Sent once the attempt is over and before its outcome is looked at, so the dock opens after a
  // failure too.
  sendWindowEvent("daravor-open-right-dock", "checkpoints");
  // With `||` an empty error also gets the general words; `??` would leave nothing behind the
  // colon.
  if (!saved.ok) return `⚠️ Checkpoint failed: ${saved.error || "Unable to snapshot git workspace."}`;
  // Tested by type and not by truth, so that 0 ms is still told.
  const graph = typeof saved.repoGraphMs === "number" ? ` • repo-graph synced in ${saved.repoGraphMs}ms` : "";
  return `⏪ Saved checkpoint ${saved.tag} (${saved.commitShort}) on branch ${saved.currentBranch}${graph}.`;
}

async function readRepoAnew(): Promise<string> {
  const list = getShellBridge()?.coderListRepoFiles;
  if (!list) return "⚠️ The repo graph scanner needs the desktop shell.";
  // Comes before the scan, so the next suggestions ask the shell again even if this scan fails.
  // The paths found here don't go into that cache.
  forgetRepoFiles();
  const { path: cwd } = activeProject();
  const scan = cwd ? await list({ cwd, limit: 50, withRootHash: true }).catch(asFailure) : asFailure(noProject);
  if (!scan.ok) return `⚠️ Repo Graph scan error: ${scan.error || "unknown"}`;
  // The hash and the time may be left out of an answer. Of the hash twelve characters are shown:
  // "0123456789abcdef" becomes "0123456789ab…".
  const { totalFiles, rootHash = "", merkleMs = 0 } = scan;
  return `🕸️ Repo Graph synced (${totalFiles} indexed files, Merkle ${rootHash.slice(0, 12)}… in ${merkleMs}ms).`;
}

async function inspect(): Promise<string> {
  // Goes first, so the tab is asked for even where no scan can follow.
  sendWindowEvent("daravor-open-right-dock", { tab: "xray", autoScanWeb: true });
  if (!getShellBridge()?.xrayInspectWeb) return "🔬 Opened X-Ray Inspector tab.";
  // The panel asks for the same scan.
  const { scanWebPage } = await import("../../../docks/panels/xray/xray-view.ts");
  const found = await scanWebPage();
  if (!found.ok) return `🔬 Opened X-Ray Inspector (${found.error || "ready to scan web tab or desktop binary"}).`;
  const mode = found.mode === "ui_clone_extend" ? "🧬 1:1 Clone" : "🛡️ Clean-Room";
  // The names on the left must keep the order of the lists on the right, as just their lengths are
  // carried over.
  const [colors, tables, routes] = [found.designTokens.colors, found.erd.entities, found.discoveredRoutes].map(({ length }) => length);
  return `🔬 X-Ray scanned (${mode}): ${colors} colors, ${tables} ERD tables, ${routes} routes.`;
}

async function showAnalysisServer(): Promise<string> {
  sendWindowEvent("daravor-open-right-dock", { tab: "xray", subTab: "mcp" });
  const getStatus = getShellBridge()?.mcpGetStatus;
  if (!getStatus) return "🔌 Opened Local Vesk MCP Bridge panel.";
  const answer = await getStatus({ server: "vesk" }).catch(asFailure);
  // A failed answer counts as not connected, and its error isn't told. The notice then reads
  // "Ready on demand", Node=missing and Owner=Locked.
  const status: AnalysisServerStatus = answer.ok ? answer : { connected: false };
  const state = status.connected ? `Connected PID ${status.pid}` : "Ready on demand";
  const owner = status.ownerAuthorized ? "Verified" : "Locked";
  return `🔌 Vesk MCP Bridge (${state}): Node=${status.systemNodePath || "missing"} • Owner=${owner}.`;
}
