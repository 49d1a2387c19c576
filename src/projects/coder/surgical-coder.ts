/*
 * Has a local model write a search and replace edit for one file, applies it, and lets the
 * compiler judge it. A checkpoint comes first, then the context is gathered once, and each attempt
 * reads the file's lines afresh and builds a prompt from both. The reason an edit could not be
 * applied or did not compile goes into the next prompt. An edit that compiles ends the loop and is
 * published as a blueprint; otherwise the result has ok false and the last known reason.
 */
import { z } from "zod";
import type { CompilerGate } from "#common/operations/code-edit-operations.ts";
import { fetchCodeBlueprint, fetchFrameworkDocs } from "#knowledge/hive/code/code-lookups.ts";
import { publishCodeBlueprint } from "#knowledge/hive/hive-publish.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import { runLocalJsonStep } from "#models/local/local-step.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { applySearchReplaceEdit, fetchCodeRange, fetchFileOutline, runCompilerGate, tagGreenCheckpointBeforeTask } from "./coder-shell.ts";
import { buildSurgicalPatchPrompt, describeSlices, type SurgicalCoderRequest } from "./surgical-patch-prompt.ts";

export interface SurgicalCoderResult {
  /** The edit was made, and the compiler accepts it. */
  ok: boolean;
  executedBy: "local_ollama" | "cloud_gemini_flash";
  modelUsed: string;
  attemptsUsed: number;
  compilerVerified: boolean;
  /**
   * True only if the edit passed the compiler and publishing it succeeded too.
   */
  blueprintHarvested: boolean;
  /** One line for the owner. */
  summary: string;
  verifierOutput?: string;
}

const usualLibraries = ["typescript", "react", "node"];
const mostAttempts = 2;
const longestStepMs = 35_000;
const linesBefore = 50;
const linesShown = 200;

/** Small models write it as a list of lines, too. */
const block = z.preprocess((written) => (Array.isArray(written) ? written.join("\n") : written), z.string().min(1));
/**
 * Both parts must have at least one character, so an empty list, which joins to an empty text, is
 * turned down as well.
 */
const editSchema = z.object({ searchBlock: block, replaceBlock: block });

/** Changes one file with the model on the owner's own machine. A failed edit stays in the file; the checkpoint brings back what stood there. */
export async function runLocalSurgicalCoderTask(req: SurgicalCoderRequest, signal?: AbortSignal): Promise<SurgicalCoderResult> {
  const { taskId, cwd, milestoneTitle, targetFilePath, preferredCenterLine, stackLibraries = [] } = req;
  // This must be finished before the first edit, or the checkpoint could hold the changed file.
  await tagGreenCheckpointBeforeTask(taskId, cwd);
  // None of these needs another's answer, so they run side by side. A repo graph that fails
  // becomes null and is left out of the prompt.
  const [blueprint, docs, outline, graph] = await Promise.all([
    fetchCodeBlueprint(`${milestoneTitle} ${stackLibraries.join(" ")}`),
    fetchFrameworkDocs(stackLibraries.length > 0 ? stackLibraries : usualLibraries),
    fetchFileOutline(targetFilePath, cwd),
    getShellBridge()?.coderQueryRepoGraph?.({ cwd, targetFilePath }).catch(() => null),
  ]);
  // The caller's line goes first, then the start of the first symbol, then the top of the file, so
  // a file without an outline still gets a range.
  const center = preferredCenterLine ?? (outline.ok ? outline.symbols[0]?.startLine : undefined) ?? 1;
  const firstLine = Math.max(1, center - linesBefore);

  const { ollamaOnline, recommendedOllamaModel } = await localModelHost.probeOllamaAndHardware();
  const executed = ollamaOnline
    ? { executedBy: "local_ollama" as const, modelUsed: recommendedOllamaModel }
    : { executedBy: "cloud_gemini_flash" as const, modelUsed: "gemini-3.8-flash" };
  // Zero attempts skip the loop, so without a local model no edit is made.
  const attempts = ollamaOnline ? mostAttempts : 0;
  let previous = { error: "", lines: "" };
  for (let attempt = 1; attempt <= attempts && !signal?.aborted; attempt += 1) {
    // The attempt before may have changed these lines.
    const range = await fetchCodeRange(targetFilePath, firstLine, firstLine + linesShown, cwd);
    const { systemPrompt, userPrompt } = buildSurgicalPatchPrompt({
      req, outline, blueprint, docs,
      repoGraphContext: graph?.ok ? graph.compactContextBlock : "",
      slicedFileContent: range.ok ? range.content : "",
      previousCompilerError: previous.error,
      autoSlicedCompilerLines: previous.lines,
    });
    const step = await runLocalJsonStep({
      workflowRole: "repo_coding", priority: "P1", callerLabel: `vyra_coder:${taskId}:attempt_${attempt}`, botId: `vyra_coder_${taskId}`,
      systemPrompt, userPrompt, timeoutMs: longestStepMs, signal,
    });
    const edit = editSchema.safeParse(step.parsedJson);
    // The signal is checked again because it may have fired while the model was writing; then the
    // edit must not reach the file. An unusable answer leaves the earlier error in place for the
    // next prompt.
    if (!step.ok || !edit.success || signal?.aborted) continue;
    const { searchBlock, replaceBlock } = edit.data;
    const applied = await applySearchReplaceEdit(targetFilePath, searchBlock, replaceBlock, cwd);
    if (!applied.ok) {
      // The compiler did not run on this edit, so lines sliced from an earlier error are dropped.
      previous = { error: applied.error, lines: "" };
      continue;
    }
    const gate = await runCompilerGate(targetFilePath, cwd);
    if (gate.ok) {
      return {
        ok: true, ...executed, attemptsUsed: attempt, compilerVerified: true,
        blueprintHarvested: await publish(req, replaceBlock),
        summary: `✅ Local ${recommendedOllamaModel} patched ${targetFilePath} and passed ${gate.command} on attempt #${attempt}.`,
        verifierOutput: gate.stdout,
      };
    }
    // The edit stays in the file, so the next attempt starts from it and is told what the compiler
    // held against it.
    previous = { error: errorOf(gate), lines: describeSlices(gate.slicedContext) };
  }
  return {
    ok: false, ...executed, attemptsUsed: attempts + 1, compilerVerified: false, blueprintHarvested: false,
    summary: `⚠️ Vyra-Coder could not verify patch for ${targetFilePath}: ${previous.error || "Pending live editor session"}.`,
  };
}

/**
 * Both streams are joined because compilers differ in where they write errors; tsc uses stdout,
 * while a check that could not run has its reason in stderr.
 */
function errorOf({ stderr, stdout }: CompilerGate): string {
  return `${stderr}\n${stdout}`.trim();
}

/**
 * A failure to publish becomes false, since the edit has already passed and its result must not be
 * lost over this.
 */
function publish({ taskId, milestoneTitle, stackLibraries = [] }: SurgicalCoderRequest, codeTemplate: string): Promise<boolean> {
  const now = new Date();
  return publishCodeBlueprint({
    blueprintHash: `bp_${taskId}_${now.getTime().toString(36)}`,
    stackCategory: stackLibraries.join("-") || "typescript",
    patternSummary: milestoneTitle,
    dependenciesJson: [...stackLibraries],
    codeTemplate,
    compilerVerifiedCount: 1,
    failCount: 0,
    updatedAt: now.toISOString(),
  }).catch(() => false);
}
