import type { DockedBrowserAgent } from "#agent/browser/core/contract.ts";
import { projectAtWork } from "#agent/task/take-task-facts.ts";
import type { ContextFile } from "#common/operations/context-file-operations.ts";
import { readContextFiles } from "#plans/project/context-files.ts";
import { saveReviewFile } from "#plans/project/review-file.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { WebAiProviderId } from "#settings/web-ai-providers.ts";
import { companyFor } from "./chat/open-chats.ts";
import { savedAnswerFile } from "./consult-answer.ts";
import { longestConsultPrompt } from "./consult-prompt.ts";
import type { ConsultOptions, ConsultRequest } from "./consult-types.ts";

/** One question on its way to an answer. */
export interface Consultation {
  agent: DockedBrowserAgent;
  request: ConsultRequest;
  options: ConsultOptions;
  provider: WebAiProviderId;
  /** "" where whoever asks keeps the answer himself. */
  reviewId: string;
  files: readonly ContextFile[];
  /** The folder of the project that the question is about, "" for none. */
  projectPath: string;
  /** The agent asks in the middle of its task. Otherwise the owner does, or his council. */
  isAgents: boolean;
  /** By when the answer has to be there. */
  endsAt: number;
  signal: AbortSignal;
}

export interface ConsultAnswer {
  provider: string;
  url: string;
  markdown: string;
  /** Where the model reads it, "" for nowhere. */
  savedFilePath: string;
  /** Where it stays, as a whole path. */
  keptFilePath: string;
  isPartial: boolean;
  elapsedMs: number;
  /** Of an answer that a model gave over its API, what the model is told of it. */
  apiNote?: string;
  /** Of files that should have gone along; "" where all did. */
  missingNote?: string;
}

/** None where the question is about another company than the one at work. */
export function projectFolderOf(agent: DockedBrowserAgent, companyEntityId: string | undefined): string {
  const isAtWork = companyFor(agent, companyEntityId) === companyFor(agent);
  return (isAtWork && projectAtWork()?.path) || "";
}

export async function readFilesFor({ projectPath, request, options }: Consultation): Promise<readonly ContextFile[]> {
  const { includeWorkspaceDigest, planMarkdownHint } = options;
  const paths = [...(request.contextFiles ?? [])];
  if (!projectPath || (paths.length === 0 && !includeWorkspaceDigest && !planMarkdownHint)) return [];
  return readContextFiles({ projectPath, paths, maxCharsPerFile: longestConsultPrompt, includeWorkspaceDigest, planMarkdownHint });
}

/** Writes the answer where the model reads it, and once more where no later one replaces it. */
export async function saveAnswer(
  { projectPath, reviewId }: Consultation, content: string,
): Promise<Pick<ConsultAnswer, "savedFilePath" | "keptFilePath">> {
  if (!projectPath || !reviewId) return { savedFilePath: "", keptFilePath: "" };
  const kept = await saveReviewFile(projectPath, reviewId, content);
  const latest = { projectPath, relativePath: savedAnswerFile, content };
  const saved = await getShellBridge()?.projectsWriteFile?.(latest).catch(() => null);
  return { savedFilePath: saved?.ok ? savedAnswerFile : "", keptFilePath: kept.ok ? `${projectPath}/${kept.path}` : "" };
}

/** Tells the owner how far it is; "" at the end. */
export function showStatus(agent: DockedBrowserAgent, status: string): void {
  agent.showWork({ isActing: status !== "", status });
}
