import { checkNavigationBlocklist } from "#common/guards/navigation-blocklist.ts";
import type { ExecutionMode } from "#conversation/limits/execution-mode.ts";
import type { FullAutoLease } from "#conversation/limits/full-auto-lease.ts";
import { checkScopeLockUrl } from "#conversation/limits/scope-lock-check.ts";
import type { ScopeLock } from "#conversation/limits/url-scope-lock.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import type { AgentTab } from "../core/contract.ts";
import { describeStep } from "./describe-step.ts";
import { checkLease, checkMutation, checkPressedButton, checkSafeMode, checkTypedText } from "./element-guards.ts";
import type { PressedElement } from "./read-pressed.ts";
import { checkBotSandbox, checkFiles, checkMcpTool, checkTaint } from "./tool-guards.ts";
import { wantedAddress } from "./wanted-address.ts";

/** What holds at the moment of a step. None of it is the model's word. */
export interface StepFacts {
  executionMode: ExecutionMode;
  scopeLock: ScopeLock | null;
  safeMode: boolean;
  /** Null outside the full-auto gear. */
  lease: FullAutoLease | null;
  /** Whether the bot at work may use privileged tools. */
  bot: { allowed: boolean; botName: string; reason?: string };
  currentUrl: string;
  currentTitle: string;
  tab: AgentTab | undefined;
  /** What the step presses or fills in, as the page has it now. */
  element: PressedElement;
  /** What the owner himself has asked for; "" where somebody else began the turn. */
  ownersWords: string;
  /** A page that was read in this chat looked like an attempt to steer the agent. */
  hasSuspectInput: boolean;
}

/** The text is what the model reads, the summary what the log keeps in its place. */
type Refusal = { kind: "refuse"; text: string; summary?: string };
type Detour = { kind: "navigate"; url: string };

/** What a single rule has against a step. */
export type Objection = Refusal | Detour | { kind: "ask"; reason?: string; spoken?: string };

/** The text of "ask" is what the owner reads, `spoken` what he hears. */
export type StepVerdict = Refusal | Detour | { kind: "ask"; text: string; spoken: string } | { kind: "run" };

/** Tools that only look, plan or talk: all that plan mode leaves. */
const readingTools = new Set([
  "navigate", "open_tab", "switch_tab", "close_tab", "search", "go_back", "read_page", "scroll", "wait", "headless_browse",
  "watch_video", "open_headed_browser", "switch_to_headed", "open_real_chrome", "return_to_docked_browser", "restore_docked_browser",
  "inspect_devtools", "get_activity_log", "search_history", "search_cold_history",
  "ask_user", "finish_task", "set_task_checklist", "create_plan_artifact", "upsert_plan_artifact", "patch_plan_artifact",
  "undo_plan_update", "redo_plan_update", "merge_plan_artifacts", "compile_three_plans", "surgical_api_review", "consult_web_ai",
  "read_code_range", "search_codebase", "list_project_files", "read_project_file", "read_project_plan", "list_projects",
  "xray_inspect_web", "xray_inspect_binary", "xray_compare_project_gap", "mcp_search_tools", "db_query_records",
]);

const checks = [
  checkExecutionMode, checkBotSandbox, checkAddress, checkFiles, checkMcpTool, checkTypedText, checkPressedButton,
  checkTaint, checkMutation, checkLease, checkSafeMode,
];

/** Every rule about whether a step may run, asked before anything of it happens. The owner is asked once for all of them. */
export function guardAgentStep(action: AgentAction, facts: StepFacts): StepVerdict {
  const objections = checks.map((check) => check(action, facts)).filter((objection) => objection !== null);
  const refusal = objections.find(({ kind }) => kind === "refuse");
  if (refusal?.kind === "refuse") return refusal;
  const questions = objections.filter((objection) => objection.kind === "ask");
  if (questions.length > 0) {
    const reasons = questions.map(({ reason }) => reason).filter(Boolean);
    const spoken = questions.map((question) => question.spoken).find(Boolean) ?? "";
    return { kind: "ask", text: [describeStep(action, facts), ...reasons].join("\n\n"), spoken };
  }
  return objections.find((objection) => objection.kind === "navigate") ?? { kind: "run" };
}

function checkExecutionMode({ tool }: AgentAction, { executionMode, scopeLock, currentUrl }: StepFacts): Objection | null {
  if (executionMode !== "plan" || readingTools.has(tool)) return null;
  // A click opens menus and pages to read; where the owner has drawn a border, it stays inside.
  if (tool === "click" && checkScopeLockUrl(currentUrl, scopeLock).allowed) return null;
  const text = `🚫 Plan mode is on: "${tool}" was not run, because it can change something. Read and plan. The owner switches to act mode by typing /act.`;
  return { kind: "refuse", text };
}

function checkAddress(action: AgentAction, { scopeLock }: StepFacts): Objection | null {
  const url = wantedAddress(action);
  if (!url) return null;
  const blocked = checkNavigationBlocklist(url);
  if (blocked) return { kind: "refuse", text: `🚫 ${blocked}` };
  const { allowed, unwrappedUrl, reason } = checkScopeLockUrl(url, scopeLock);
  if (!allowed) return { kind: "refuse", text: `🚫 ${reason}` };
  return unwrappedUrl === url ? null : { kind: "navigate", url: unwrappedUrl };
}
