import { fileName } from "#common/text/file-name.ts";
import { hasDecimalComma } from "#common/text/spreadsheet-text.ts";
import { noteDownload } from "#conversation/limits/task-downloads.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import type { ExtendedTool } from "./extended-tools.ts";
import { secretsStayBehind, withSecretsOfAttached } from "./hidden-in-copies.ts";
import { noDesktop } from "./project-file.ts";

/** Tasks whose model knows how the owner's spreadsheet tells cells apart: with commas, it would show each row in one. */
const toldOfCells = new WeakSet<TaskFacts>();

export const saveDocument: ExtendedTool = async (action, { getShellBridge, logActivity, task, signal }) => {
  const name = fileName(actionText(action, "filePath").trim());
  const content = await withSecretsOfAttached(name, String(action["content"]), task);
  if (content === null) return `${secretsStayBehind(name)} A .csv or .txt with the lines of the attached list gets them back by itself.`;
  signal.throwIfAborted();
  const isList = /\.csv$/i.test(name);
  const [head = ""] = content.split("\n", 1);
  if (isList && hasDecimalComma() && head.includes(",") && !/[;\t]/.test(head) && !toldOfCells.has(task)) {
    toldOfCells.add(task);
    return `⚠️ ${name} isn't saved yet: the owner's spreadsheet wants ";" between the cells, and "12,50" for an amount. Write it so; or the same once more, if it is for another program.`;
  }
  // By that sign, Excel reads "Gärtner" right, and so does a browser where the page doesn't say it.
  const needsSign = isList || (/\.html?$/i.test(name) && !/charset/i.test(content));
  const saved = await getShellBridge()?.downloadsSaveText?.({ fileName: name, content: needsSign ? `\uFEFF${content}` : content });
  if (!saved) return noDesktop;
  if (!saved.ok) return { outcome: "failed", text: `❌ ${name} could not be saved: ${saved.error}` };
  noteDownload(task.sessionId, saved.path);
  logActivity(action.tool, `Saved ${name}`);
  return `✅ Saved as ${saved.path}. The owner finds it below your answer, to read and to take along.`;
};
