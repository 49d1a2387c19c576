import { fileName } from "#common/text/file-name.ts";
import { noteDownload } from "#conversation/limits/task-downloads.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import type { ExtendedTool } from "./extended-tools.ts";
import { noDesktop } from "./project-file.ts";

export const saveDocument: ExtendedTool = async (action, { getShellBridge, logActivity, task, signal }) => {
  const name = fileName(actionText(action, "filePath").trim());
  const content = String(action["content"]);
  signal.throwIfAborted();
  // By that sign, Excel reads "Gärtner" right.
  const saved = await getShellBridge()?.downloadsSaveText?.({ fileName: name, content: /\.csv$/i.test(name) ? `\uFEFF${content}` : content });
  if (!saved) return noDesktop;
  if (!saved.ok) return { outcome: "failed", text: `❌ ${name} could not be saved: ${saved.error}` };
  noteDownload(task.sessionId, saved.path);
  logActivity(action.tool, `Saved ${name}`);
  return `✅ Saved as ${saved.path}. The owner finds it below your answer, to read and to take along.`;
};
