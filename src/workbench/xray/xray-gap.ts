/*
 * Compares the app last inspected in this chat with the owner's project and has the result turned
 * into a proposal. The folder is settled first, then read for its modules and routes, and a model
 * on this machine may put the comparison into words. Where that yields "", a plain list of routes
 * and features takes its place. Without a kept target nothing of this runs.
 */
import { oneLine } from "#common/text/one-line.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { recordAuditedFile } from "#conversation/ledger/mission-ledger.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import { buildXRayProposal, getXRayTarget } from "./inspected-target.ts";
import { asOutsideDigest, type XRayContext } from "./xray-context.ts";
import type { XRayTargetSnapshot } from "./xray-proposal.ts";

/**
 * Fits from the start of the path and with forward slashes: "src/services/mail.ts" counts,
 * "lib/app/mail.ts" doesn't.
 */
const keyModule = /^(?:src\/components|src\/services|app|pages|electron\/ipc)\//i;
const mostFiles = 5000;
const systemPrompt =
  "You are an architectural gap analyzer running in a disposable sub-context. Output MAX 4 concise bullet points comparing Target Capabilities vs Current Repo Modules. Do NOT emit <vyra_action> tags.";

interface ProjectModules {
  name: string;
  count: number;
  keyModules: readonly string[];
  /** Where the pages of the project stand. */
  routes: readonly string[];
}

/** What the inspected app can do and the owner's project can't. He is asked what of it he wants. */
export async function compareProjectGap(action: AgentAction, context: XRayContext): Promise<string> {
  const { task, signal } = context;
  const { sessionId, project } = task;
  const target = getXRayTarget(sessionId);
  if (!target) return "⚠️ Run `xray_inspect_web` or `xray_inspect_binary` first so there is a harvested target snapshot to compare against our project.";
  // Only an absolute folder or one that starts with "~" replaces the project's path: "D:\shop" and
  // "~/shop" do, while "src" is passed over.
  const named = actionText(action, "cwd").trim();
  // "." is the project.
  const folder = /^(?:[a-z]:)?[\\/]|^~/i.test(named) ? named : (project?.path ?? "");
  const modules = await readModules(folder, context);
  signal.throwIfAborted();

  const { features, targetLabel } = target;
  const heading = `Active Project: ${modules.name} (${modules.count > 0 ? `${modules.count} indexed AST modules` : "ready for new scaffold"})`;
  const goal = actionText(action, "query", "content") || "Compare harvested features against current project";
  const compared = await compareInWords(goal, target, modules, signal);
  signal.throwIfAborted();
  const ready = `Harvested Capabilities Ready to Add (${features.length}): ${features.map(({ label }) => label).join(" | ")}`;
  const { routes } = modules;
  // Carries its own line break, so the list of features starts a new line. Both are left out once
  // the model has answered.
  const known = routes.length > 0 ? `Existing Routes: ${routes.slice(0, 6).join(", ")}\n` : "";
  const analysis = `${heading}\n${compared || known + ready}`;

  recordAuditedFile(
    sessionId, `${folder || "workspace"}/.daravor/repo-graph.json`,
    `Gap diff vs ${oneLine(targetLabel)} (${features.length} candidate features)`,
  );
  // The proposal gets the bare analysis, while the model reads it wrapped as outside data.
  buildXRayProposal(target, project, analysis);
  return [
    "=== 🧩 DISPOSABLE SUB-CONTEXT GAP ANALYSIS (SAVED TO TASK LEDGER) ===",
    asOutsideDigest([analysis], `comparison with ${targetLabel}`, context),
    `• Interactive Scope Confirmation Card staged with ${features.length} selectable feature(s). Summarize what can be added and ask the user to confirm their selections on the card below!`,
  ].join("\n");
}

async function readModules(folder: string, { task, getShellBridge }: XRayContext): Promise<ProjectModules> {
  // Without a folder the shell isn't asked, so there are no files and the count is 0.
  const shell = folder ? getShellBridge() : null;
  // Each lookup fails for itself: a project whose routes can't be read still has its modules.
  const [found, inspected] = await Promise.all([
    shell?.coderListRepoFiles?.({ cwd: folder, limit: mostFiles }).catch(() => null),
    shell?.projectInspect?.(folder).catch(() => null),
  ]);
  // The count is the shell's own total, not the length of the list, which is asked for with a
  // limit.
  const [files, count] = found?.ok ? [found.files, found.totalFiles] : [[], 0];
  const name = task.project?.name || folder.split(/[\\/]/).findLast(Boolean) || "None selected";
  return { name, count, keyModules: files.filter((path) => keyModule.test(path)).slice(0, 18), routes: inspected?.routes.slice(0, 12) ?? [] };
}

/** By a model on this machine, so that the comparison costs nothing; "" where none answers. */
async function compareInWords(
  goal: string, { targetLabel, findingsSummary }: XRayTargetSnapshot, { name, count, keyModules, routes }: ProjectModules, signal: AbortSignal,
): Promise<string> {
  if (count === 0 || !localModelHost.getProfile().ollamaOnline) return "";
  const userPrompt = [
    `USER GOAL: ${goal}`,
    `TARGET (${targetLabel}):\n${findingsSummary}`,
    `CURRENT PROJECT (${name}):\nIndexed Modules (${count}): ${keyModules.join(", ")}\nRoutes: ${routes.join(", ") || "N/A"}`,
  ].join("\n\n");
  const answer = await localModelHost.runLocalOllamaStep({
    priority: "P1", callerLabel: "xray_gap_subcontext", preferNoThink: true, timeoutMs: 18_000, systemPrompt, userPrompt, signal,
  });
  // A failed or blank answer gives "", on which the caller falls back to its own list.
  return answer.ok ? firstCharacters(answer.text.trim(), 650) : "";
}
