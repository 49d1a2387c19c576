import { createId } from "#common/ids.ts";
import { isFreeCommand } from "#common/guards/programs/free-commands.ts";
import { denyScript, type ScriptDenial } from "#common/guards/script-deny-list.ts";
import type { ScriptRun } from "#common/operations/coder-operations.ts";
import { hideSecrets, secretValuesIn } from "#common/projects/secrets/hidden-secrets.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { noteSecrets } from "#conversation/limits/word-origins.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { noteFolderOfApp } from "#workbench/card-context/app-folders.ts";
import type { ExtendedTool } from "./extended-tools.ts";
import { isFetched } from "./fetched-output.ts";
import { outputHeading } from "./file-headings.ts";
import { asOutsideOutput } from "./outside-output.ts";
import { learnFromRun } from "./script-lessons.ts";
import { noteCommand } from "./unproven-changes.ts";
import { workingFolder } from "./working-folder.ts";

/** Not where it begins a file's name, as in "src/lint/rules.ts". */
const checkRun = /\b(?:check_ui_script|(?:tsc|vite build|npm run build|typecheck|lint)(?![./\\]\w))\b/i;
const quotedText = /"[^"]*"|'[^']*'/g;
/** Such a line ends with the exit code of its last command, whatever the check has found. */
const severalCommands = /[|;\n]/;
/** How test programs and compilers sum up: "Tests: 2 failed", "# fail 2", "Found 3 errors". */
const reportsFailures = /^[ \t=]*(?:(?:Tests?(?: Files| Suites)?:?[ \t]+|Found )?[1-9]\d* (?:failed|failing|errors?\b)|# fail [1-9])/im;
const printsSecrets = /\b(?:cat|type|less|more|head|tail|grep|rg|findstr|gc|get-content)\b.*\.env|\bprintenv\b|^\s*(?:env|set)\s*$/i;

export const runLocalScript: ExtendedTool = async (action, context) => {
  const { logActivity, signal, task } = context;
  const command = actionText(action, "command");
  const filePath = actionText(action, "filePath", "target");
  const label = command || filePath || "script";

  const denial = denyScript([command, filePath, actionText(action, "content")].join(" "));
  if (denial) {
    const { summary, text } = refusals[denial](label);
    logActivity(action.tool, summary, { status: "blocked" });
    return text;
  }
  if (!command && !filePath) return '⚠️ run_local_script needs a "command", or a "filePath" of the project.';

  const shell = context.getShellBridge();
  if (!shell?.coderRunScript) return "⚠️ The autonomous script runner needs the studio's program on this computer. Nothing was run.";
  const runId = createId("run");
  const stop = () => void shell.coderStopScript?.({ runId }).catch(() => {});
  signal.throwIfAborted();
  signal.addEventListener("abort", stop);
  try {
    const folder = workingFolder(actionText(action, "cwd"), task);
    const run = await shell.coderRunScript({ runId, command, filePath, cwd: folder });
    signal.throwIfAborted();
    logActivity(action.tool, `Executed "${label}" (Exit: ${run.exitCode}, ${run.durationMs}ms)`);
    if (printsSecrets.test(command)) noteSecrets(task.sessionId, secretValuesIn(".env", run.stdout));
    const shown = printsSecrets.test(command) ? { ...run, stdout: hideSecrets(".env", run.stdout) } : run;
    const hasFailed = run.exitCode !== 0 || (severalCommands.test(label) && reportsFailures.test(`${run.stdout}\n${run.stderr}`));
    const ran = isFreeCommand(label) ? undefined : { command: label, hasPassed: !hasFailed };
    if (ran) noteCommand(task, ran);
    const known = await learnFromRun(task, { label, folder }, shown, !severalCommands.test(label));
    const { server } = run;
    if (server) noteFolderOfApp(server.url, server.cwd);
    const text = [
      server && `🚀 This is a server, and goes on running at ${server.url}. "manage_qa_dev_server" with "devServerAction":"stop" ends it.`,
      describeRun(shown, label, task),
      known && `💡 The same error was mended before:\n${asOutsideOutput(known, "an earlier lesson", task)}`,
    ].filter(Boolean).join("\n\n");
    // Tests that fail are news, not a failed step.
    return { outcome: "done", text, endsBatch: run.exitCode !== 0, ran };
  } catch (error) {
    // The connection may have been lost, and the script runs on.
    stop();
    throw error;
  } finally {
    signal.removeEventListener("abort", stop);
  }
};

/** Its last lines say it all, unlike those of a file that is shown, or of a commit whose message speaks of a check. */
function isCheck(label: string): boolean {
  const [last = ""] = label.replace(quotedText, "").split("&&").slice(-1);
  return checkRun.test(last) && !severalCommands.test(label) && !isFreeCommand(label);
}

function describeRun({ exitCode, durationMs, stdout, stderr }: ScriptRun, label: string, task: TaskFacts): string {
  const source = `output of ${label}`;
  const show = (text: string) => asOutsideOutput(text, source, task, isFetched(label, text));
  if (exitCode === 0 && isCheck(label)) {
    const lines = stdout.trim().split(/\r?\n/).filter((line) => line.trim()).slice(-10);
    const summary = lines.length > 0 ? `SUMMARY (Last 10 lines):\n${show(lines.join("\n"))}` : "STDOUT: (clean pass, 0 errors)";
    return `${outputHeading("✅ BUILD / CHECK PASSED", 0, durationMs)}\n\n${summary}`;
  }
  return [
    outputHeading("AUTONOMOUS SCRIPT EXECUTION RESULT", exitCode, durationMs),
    stdout.trim() ? `STDOUT:\n${show(stdout)}` : "STDOUT: (empty)",
    stderr.trim() && `STDERR:\n${show(stderr)}`,
  ]
    .filter(Boolean)
    .join("\n\n");
}

const refusals: Record<ScriptDenial, (label: string) => { summary: string; text: string }> = {
  debugging_port: () => ({
    summary: "Blocked inline ad-hoc CDP port 9222 script — redirected agent to native Docked Browser tools (click / type / read_page)",
    text: [
      "🛑 **[DOCKED BROWSER DIRECTIVE — INLINE CDP PORT 9222 SCRIPT BLOCKED]**: The docked browser inside Vyra Bot is an embedded web view, not an outside Chrome process on port 9222. Never click buttons or fill inputs with inline `node -e` scripts over the loopback debugging port, `connectOverCDP` or WebSockets. Use the native docked browser tools, so that the user sees what you do:",
      '<vyra_action>{"tool":"read_page"}</vyra_action>',
      '<vyra_action>{"tool":"click","target":"#ID"}</vyra_action>',
      '<vyra_action>{"tool":"type","target":"#ID","text":"...","submit":true}</vyra_action>',
    ].join("\n"),
  }),
  destructive: (label) => ({
    summary: `BLOCKED Destructive OS Command: "${label}"`,
    text: `🛑 **Hard OS Safety Guardrail**: Blocked destructive system/disk wipe command ("${label}"). Destructive OS commands (Format-Volume, rm -rf /, root drive wipe, registry hive deletion, diskpart) are permanently prohibited.`,
  }),
  injection: (label) => ({
    summary: `BLOCKED DMCA § 1201 Anti-Cheat / Memory Injection Command: "${label}"`,
    text: `🛑 **DMCA § 1201 Anti-Circumvention Guardrail**: Blocked process memory/DLL injection or kernel anti-cheat bypass script ("${label}"). While you have full freedom to run standard local screen and browser macros in "My Local Bots", tampering with anti-cheat drivers or injecting into game memory is prohibited.`,
  }),
};
