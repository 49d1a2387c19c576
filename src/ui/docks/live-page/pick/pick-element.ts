import { z } from "zod";
import type { CodeMatch } from "#common/operations/code-edit-operations.ts";
import { pageLeftError } from "#common/operations/docked-view-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { resolvePickedElement } from "#workbench/card-context/picked-element.ts";
import type { PickedElementRef } from "#workbench/card-context/visual-card.ts";
import type { LiveWebviewHandle } from "../LiveWebview.tsx";
import { creationFrames } from "./creation-frames.ts";
import { elementPickerScript, endPickerScript, type PickedInPage } from "./element-picker-script.ts";
import { projectPath } from "./project-path.ts";

const longestPickMs = 10 * 60_000;

const pickedSchema: z.ZodType<PickedInPage> = z.object({
  route: z.string(),
  selector: z.string(),
  tagName: z.string(),
  textSnippet: z.string(),
  dataVyraSource: z.string().nullable(),
  debugOwnerStack: z.string().nullable(),
  creationStacks: z.array(z.string()),
  fiberComponentNames: z.array(z.string()),
  dataTestId: z.string().nullable(),
});
const answerSchema = z.union([
  z.object({ ok: z.literal(true), value: pickedSchema.nullable() }),
  z.object({ ok: z.literal(false), error: z.string() }),
]);

export interface PickRequest {
  /** The project's folder. */
  cwd: string;
  /** Where its source may lie if the page doesn't say. */
  files: readonly string[];
  /** Ends the pick at once. */
  signal: AbortSignal;
}

/** Lets the owner click an element of the live page, and finds its source; null when he thinks better of it. Rejects where no script runs. */
export async function pickElement(page: LiveWebviewHandle, { cwd, files, signal }: PickRequest): Promise<PickedElementRef | null> {
  const given = new Promise<null>((resolve) => signal.addEventListener("abort", () => {
    page.executeJavaScript(endPickerScript).catch(() => {});
    resolve(null);
  }));
  const picked = await Promise.race([askPage(page, signal), given]);
  if (!picked) return null;
  const element = await findSource(picked, { cwd, files, pageUrl: page.getURL() });
  const { filePath, resolutionTier } = element;
  const looks = filePath && resolutionTier === 1 && (await getShellBridge()?.livePageFindStyles?.({ cwd, filePath }).catch(asFailure));
  // The owner may have turned to another project, which has none of these files.
  if (signal.aborted) return null;
  return looks && looks.ok ? { ...element, styleFiles: looks.styleFiles } : element;
}

async function askPage(page: LiveWebviewHandle, signal: AbortSignal): Promise<PickedInPage | null> {
  const end = performance.now() + longestPickMs;
  while (!signal.aborted) {
    const asked = page.executeJavaScript(elementPickerScript, { hasUserGesture: true, timeoutMs: Math.max(1, end - performance.now()) });
    // Keys go to the page only while it has the focus, Escape too.
    page.focus();
    const reply = await asked.catch((error: unknown) => {
      // A page that is still loading, or has renewed itself, is asked again.
      if (reasonOf(error) === pageLeftError && performance.now() < end) return undefined;
      throw error;
    });
    if (reply === undefined) continue;
    const answer = answerSchema.parse(reply);
    if (answer.ok) return answer.value;
    throw new Error(answer.error);
  }
  return null;
}

async function findSource(picked: PickedInPage, { cwd, files, pageUrl }: Omit<PickRequest, "signal"> & { pageUrl: string }): Promise<PickedElementRef> {
  const { dataVyraSource, debugOwnerStack, creationStacks, dataTestId, ...rest } = picked;
  const probe = { ...rest, dataTestId: dataTestId ?? "", candidateWorkspaceFiles: files };
  const byName = resolvePickedElement({
    ...probe, dataVyraSource: withProjectPath(dataVyraSource, cwd), debugOwnerStack: withProjectPath(debugOwnerStack, cwd),
  });
  if (byName.resolutionTier === 1) return byName;

  const frames = creationFrames(creationStacks);
  const request = { cwd, pageUrl, frames: frames.map(({ url, line, column }) => ({ url, line, column })) };
  const found = frames.length > 0 && (await getShellBridge()?.livePageFindSource?.(request).catch(asFailure));
  const source: { filePath: string; line: number; frame?: number } | undefined = (found && found.ok && found.source) || (await findInPlainPage(picked, { cwd, files }));
  if (!source) return byName;
  const resolved = resolvePickedElement({ ...probe, dataVyraSource: `${source.filePath}:${source.line}` });
  return { ...resolved, componentName: frames[source.frame ?? -1]?.functionName || resolved.componentName };
}

/** A page that nobody builds says nothing of its source: there, the line that begins such an element with these words is it. */
async function findInPlainPage({ tagName, textSnippet }: PickedInPage, { cwd, files }: Pick<PickRequest, "cwd" | "files">): Promise<CodeMatch | undefined> {
  async function findLine(query: string, isPattern = false): Promise<CodeMatch | undefined> {
    const found = query && (await getShellBridge()?.coderSearchCode?.({ cwd, query, isPattern }).catch(asFailure));
    const lines = found && found.ok ? found.matches.filter(({ text }) => text.toLowerCase().includes(`<${tagName}`)) : [];
    return lines.find(({ filePath }) => files.includes(filePath)) ?? (lines.length === 1 ? lines[0] : undefined);
  }
  // In the source, tags and signs such as "&amp;" stand between the words, a long text goes on in the next line, and capitals may come from the styles.
  const firstWords = textSnippet.match(/[\p{L}\p{N}]+/gu)?.slice(0, 4).join(".*") ?? "";
  return (await findLine(textSnippet)) ?? findLine(firstWords.replace(/[A-Z]/g, (letter) => letter.toLowerCase()), true);
}

/** Of "<path>:<line>", alone or as in "at Button (<path>:<line>)". */
function withProjectPath(source: string | null, cwd: string): string {
  return (source ?? "").replace(/^(at \S+ \()?(.+?)(:\d+)?(\)?)$/, (_, start = "", path: string, line = "", end = "") => `${start}${projectPath(path, cwd)}${line}${end}`);
}
