/*
 * Starts, stops or looks up a managed development server through the shell bridge, and words the
 * reply for the model. Loosely written requests are first reduced to one of three commands, with a
 * start for whatever isn't recognised. A start with a known folder asks for the status first,
 * which decides whether an abort may stop the server again. Failures and stopped or missing
 * servers are answered early, so the end of the function deals with a successful start.
 */
import { actionText } from "#conversation/protocol/agent-action.ts";
import { noteFolderOfApp } from "#workbench/card-context/app-folders.ts";
import type { ExtendedTool } from "./extended-tools.ts";
import { asOutsideOutput } from "./outside-output.ts";
import { workingFolder } from "./working-folder.ts";

export const manageQaDevServer: ExtendedTool = async (action, context) => {
  const { getShellBridge, logActivity, signal, task } = context;
  const manage = getShellBridge()?.qaManageDevServer;
  if (!manage) return "❌ The managed QA dev server needs the Vyra Bot Desktop runtime.";
  const named = actionText(action, "cwd", "filePath");
  const cwd = workingFolder(named, task);
  const wish = actionText(action, "devServerAction", "command").trim().toLowerCase();
  // Some models name the tool itself under "action".
  const requested = wish && wish !== action.tool ? wish : "start";
  // "stop_server"
  const command = (["stop", "status"] as const).find((known) => requested.split(/[^a-z]+/).includes(known)) ?? "start";
  const scriptName = actionText(action, "scriptName") || undefined;
  // A missing port becomes Number("") = 0 and "abc" becomes NaN; both fail the range check below
  // and go out as undefined.
  const port = Number(actionText(action, "portHint"));

  // A server that nobody waits for any more needn't come up.
  const stop = () => void manage({ action: "stop", cwd }).catch(() => {});
  const known = command === "start" && cwd ? await manage({ action: "status", cwd }) : undefined;
  // A server that already runs and is up to date stays up on an abort. Without a folder nothing
  // was asked, so no listener is added either.
  if (known && (!known.running || known.isOutdated)) {
    // The task may have been aborted during the status call, and a listener added after that would
    // never fire.
    signal.throwIfAborted();
    signal.addEventListener("abort", stop);
  }
  // The listener goes away however the call ends, or a later abort would stop a server that has
  // come up.
  const reply = await manage({
    action: command,
    cwd: cwd || undefined,
    scriptName,
    portHint: Number.isInteger(port) && port > 0 && port < 65_536 ? port : undefined,
  }).finally(() => signal.removeEventListener("abort", stop));
  // The shell may have answered in spite of an abort, and then nothing is logged or noted.
  signal.throwIfAborted();

  const summary = `QA Dev Server (${requested}) for ${actionText(action, "cwd") || "active project"}`;
  logActivity(action.tool, summary, { status: reply.ok ? "completed" : "failed" });
  const { pid, url, running, reused, error, recentLogs = [] } = reply;
  const folder = reply.cwd || cwd;
  if (!reply.ok) {
    const failure = `❌ QA Dev Server (${requested}) failed in "${folder}": ${error || "Unable to start dev server"}`;
    if (recentLogs.length === 0) return failure;
    // Only the last six lines are given on, marked as outside output.
    return `${failure}\nRecent Logs:\n${asOutsideOutput(recentLogs.slice(-6).join("\n"), "log of the development server", task)}`;
  }
  const noneRuns = `⚪ No managed QA dev server is currently running for \`${folder}\`.`;
  if (command === "stop") {
    if (!reply.hasStopped) return noneRuns;
    const text = `🛑 Stopped managed QA dev server for \`${folder}\` (reaped process tree PID ${pid ?? "N/A"} — ports and files unlocked).`;
    return { outcome: "done", text };
  }
  if (command === "status") {
    return running
      ? `🟢 QA Dev Server is RUNNING at ${url} (PID ${pid ?? "N/A"}, cwd: \`${folder}\`).`
      : noneRuns;
  }
  if (url) noteFolderOfApp(url, folder);
  return [
    `🚀 QA Dev Server READY at ${url} (${reused ? "reused healthy instance" : `spawned PID ${pid ?? "N/A"}`})`,
    `• Project CWD: ${folder}`,
    `• Next Step for Visual QA: Call <vyra_action>{"tool":"open_headed_browser","url":"${url}"}</vyra_action> followed by <vyra_action>{"tool":"inspect_devtools","query":"full"}</vyra_action>.`,
  ].join("\n");
};
