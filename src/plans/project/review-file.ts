import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import type { Outcome } from "#common/operations/operation-types.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";

/** Seen from the project's folder. */
export function reviewFilePath(name: string): string {
  return `.daravor/reviews/${name}.md`;
}

/** Writes a reviewer's words into the project, for the owner's other programs. Others may read along there: secrets are left out. */
export async function saveReviewFile(projectPath: string, name: string, text: string): Promise<Outcome<{ path: string }>> {
  const write = getShellBridge()?.projectsWriteFile;
  if (!projectPath || !write) return { ok: false, error: "There is no folder for it." };
  const path = reviewFilePath(name);
  const { scrubbedText: content } = scrubSensitiveText(text);
  const written = await write({ projectPath, relativePath: path, content }).catch(asFailure);
  return written.ok ? { ok: true, path } : written;
}
