import { checkNavigationBlocklist } from "#common/guards/navigation-blocklist.ts";
import type { ExecutionMode } from "#conversation/limits/execution-mode.ts";
import { checkScopeLockUrl } from "#conversation/limits/scope-lock-check.ts";
import type { ScopeLock } from "#conversation/limits/url-scope-lock.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { checkPressedButton, checkTypedText, pressesButton } from "./element-guards.ts";
import { wantedAddress } from "./wanted-address.ts";

/** What holds at the moment of a step. */
export interface StepFacts {
  executionMode: ExecutionMode;
  scopeLock: ScopeLock | null;
  safeMode: boolean;
  currentUrl: string;
  currentTitle: string;
  /** What the page calls the element that the step names by its number, "" otherwise. */
  targetLabel: string;
  /** The owner's last prompt. */
  ownersWords: string;
}

export type StepVerdict =
  | { kind: "run" }
  /** The text is what the model reads. */
  | { kind: "refuse"; text: string }
  /** The text is what the owner is asked. */
  | { kind: "ask"; text: string }
  | { kind: "navigate"; url: string };

/** Tools that only look, plan or talk: all that plan mode leaves. */
const readingTools = new Set([
  "navigate", "open_tab", "switch_tab", "close_tab", "search", "go_back", "read_page", "scroll", "wait", "headless_browse",
  "watch_video", "open_headed_browser", "switch_to_headed", "inspect_devtools", "get_activity_log", "search_history", "search_cold_history",
  "ask_user", "finish_task", "set_task_checklist", "create_plan_artifact", "upsert_plan_artifact", "patch_plan_artifact",
  "undo_plan_update", "redo_plan_update", "merge_plan_artifacts", "compile_three_plans", "surgical_api_review", "consult_web_ai",
  "read_code_range", "search_codebase", "list_project_files", "read_project_file", "read_project_plan", "list_projects",
  "xray_inspect_web", "xray_inspect_binary", "xray_compare_project_gap", "mcp_search_tools", "db_query_records",
]);

/** In their order: what refuses comes before what asks. */
const checks = [checkExecutionMode, checkAddress, checkTypedText, checkPressedButton, checkSafeMode];

/** Every rule about whether a step may run, asked before anything of it happens. */
export function guardAgentStep(action: AgentAction, facts: StepFacts): StepVerdict {
  for (const check of checks) {
    const verdict = check(action, facts);
    if (verdict) return verdict;
  }
  return { kind: "run" };
}

function checkExecutionMode({ tool }: AgentAction, { executionMode, scopeLock, currentUrl }: StepFacts): StepVerdict | null {
  if (executionMode !== "plan" || readingTools.has(tool)) return null;
  // A click opens menus and pages to read; where the owner has drawn a border, it stays inside.
  if (tool === "click" && checkScopeLockUrl(currentUrl, scopeLock).allowed) return null;
  const text = `🚫 Plan mode is on: "${tool}" was not run, because it can change something. Read and plan. The owner switches to act mode by typing /act.`;
  return { kind: "refuse", text };
}

function checkAddress(action: AgentAction, { scopeLock }: StepFacts): StepVerdict | null {
  const url = wantedAddress(action);
  if (!url) return null;
  const blocked = checkNavigationBlocklist(url);
  if (blocked) return { kind: "refuse", text: `🚫 ${blocked}` };
  const { allowed, unwrappedUrl, reason } = checkScopeLockUrl(url, scopeLock);
  if (!allowed) return { kind: "refuse", text: `🚫 ${reason}` };
  return unwrappedUrl === url ? null : { kind: "navigate", url: unwrappedUrl };
}

function checkSafeMode(action: AgentAction, { safeMode, currentTitle, currentUrl, targetLabel }: StepFacts): StepVerdict | null {
  if (!safeMode) return null;
  const target = `${actionText(action, "target")} ${targetLabel}`.trim();
  const text = actionText(action, "text");
  switch (action.tool) {
    case "login":
      return { kind: "ask", text: `Auto-login to "${actionText(action, "siteName", "url") || currentUrl}" using saved Vault credentials` };
    case "click":
      return { kind: "ask", text: `Click element "${target || text}" on ${currentTitle}` };
    case "type":
      return { kind: "ask", text: `Type "${text}" into "${target}"${action.submit ? " and submit" : ""}` };
    case "select":
      return { kind: "ask", text: `Choose "${text}" in "${target}"` };
    // These do what a click does.
    case "press_key":
      return pressesButton(action) ? { kind: "ask", text: `Press ${actionText(action, "key", "text", "target")} on ${currentTitle}` } : null;
    default:
      return null;
  }
}
