/*
 * Passes the coder's file reads, edits, compiler runs and checkpoints on to the desktop shell, and
 * turns what goes wrong on the way into an ordinary answer. The two readers ask the path wall
 * before they touch the shell. A missing shell or operation and a rejected call both end as a
 * result with ok false, so callers check that field and need no try block around these calls.
 */
import type { CodeEditOperations, CompilerGate } from "#common/operations/code-edit-operations.ts";
import { checkCleanRoomPathWall } from "#conversation/limits/xray-mode.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";

type AnswerOf<Name extends keyof CodeEditOperations> = Awaited<ReturnType<CodeEditOperations[Name]>>;

/**
 * The literal false lets TypeScript tell this answer from a successful one by its ok field.
 */
const needsDesktop = (what: string) => ({ ok: false as const, error: `${what} needs the studio's program on this computer.` });

/** Undefined for a file that may be read. */
function refusalOf(filePath: string): { ok: false; error: string } | undefined {
  const wall = checkCleanRoomPathWall(filePath);
  return wall.decision === "deny" ? { ok: false, error: wall.reason } : undefined;
}

export async function fetchFileOutline(filePath: string, cwd?: string): Promise<AnswerOf<"coderReadFileOutline">> {
  // The order matters: a refusal ends it before the shell is called. Without a bridge or this
  // operation the whole chain, catch included, gives undefined, and only then does the last answer
  // apply.
  return refusalOf(filePath) ?? getShellBridge()?.coderReadFileOutline?.({ filePath, cwd }).catch(asFailure) ?? needsDesktop("The native file outline");
}

export async function fetchCodeRange(filePath: string, startLine: number, endLine: number, cwd?: string): Promise<AnswerOf<"coderReadCodeRange">> {
  return refusalOf(filePath) ?? getShellBridge()?.coderReadCodeRange?.({ filePath, startLine, endLine, cwd }).catch(asFailure) ?? needsDesktop("The native code range reader");
}

export async function applySearchReplaceEdit(filePath: string, searchBlock: string, replaceBlock: string, cwd?: string): Promise<AnswerOf<"coderApplySurgicalEdit">> {
  return getShellBridge()?.coderApplySurgicalEdit?.({ filePath, searchBlock, replaceBlock, cwd }).catch(asFailure) ?? needsDesktop("The native surgical edit");
}

export async function runCompilerGate(filePath: string, cwd?: string): Promise<CompilerGate> {
  // The reason goes into stderr, where a compiler's own errors stand, so the caller can hand
  // either to the model in the same way.
  const unchecked = ({ error: stderr }: { error: string }) => ({ ok: false, language: "typescript", command: "tsc --noEmit", stdout: "", stderr, slicedContext: [] });
  return getShellBridge()?.coderRunMultilangVerifier?.({ filePath, cwd }).catch((error: unknown) => unchecked(asFailure(error)))
    ?? unchecked(needsDesktop("The native multi-language compiler gate"));
}

export async function tagGreenCheckpointBeforeTask(taskId: string, cwd?: string): Promise<{ ok: boolean; tag: string }> {
  const message = `vyra-green-pre-task-${taskId}`;
  const saved = await getShellBridge()?.coderGitCheckpoint?.({ message, cwd }).catch(asFailure);
  // On failure the tag is just the message that was asked for; no checkpoint of that name need
  // exist.
  return saved?.ok ? { ok: true, tag: saved.tag } : { ok: false, tag: message };
}
