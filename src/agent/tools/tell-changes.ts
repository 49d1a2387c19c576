import { counted } from "#common/text/counted.ts";
import { shorten } from "#common/text/shorten.ts";
import { someNames } from "#common/text/some-names.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { StepResult } from "../browser/actions/step-result.ts";
import type { ToolStep } from "../browser/actions/tool-step.ts";
import { noteChangedFiles } from "../task/changed-files.ts";
import type { KeptChange } from "./keep-change.ts";
import { asOutsideOutput } from "./outside-output.ts";

const [mostShown, mostNamed] = [8, 20];
const longest = { ofFile: 600, ofAll: 2000 };

/** The result of a command with what it has done to the project's files: a line too many that went shows here, and nowhere in what the command printed. */
export async function withChanges({ action, task }: Pick<ToolStep, "action" | "task">, result: StepResult, { files, notes }: KeptChange): Promise<StepResult> {
  if (files?.length) noteChangedFiles(task);
  const [cwd, request] = [task.project?.path, task.replyId];
  if (!files?.length || !cwd || !request || !actionText(action, "command")) return result;
  const kept = files.length <= mostShown ? await getShellBridge()?.changeShow?.({ cwd, request, onlyLast: true }).catch(() => null) : null;
  let room = longest.ofAll;
  const lines = (kept?.ok ? kept.files : []).flatMap(({ filePath, patch }) => {
    const changed = patch.split("\n").filter((line) => /^[+-]/.test(line)).join("\n");
    const told = changed && `${filePath}:\n${shorten(changed, longest.ofFile)}`;
    return told && (room -= told.length) >= 0 ? [told] : [];
  });
  const names = `What this has changed in the project: ${counted(files.length, "file")}: ${someNames(files, mostNamed)}`;
  const shown = lines.length > 0 ? `\n${asOutsideOutput(lines.join("\n"), "the project's files", task)}` : "";
  return { ...result, text: [`${result.text}\n\n${names}${shown}`, ...notes].join("\n") };
}
