import type { SyncedProjectInfo } from "#common/operations/bridge-operations.ts";
import type { DirectorProjectRecord } from "#projects/director/report/director-record.ts";
import { setDirectorReleaseMode, setDirectorStage } from "#projects/director/report/director-records.ts";
import type { ReleaseMode } from "#projects/director/release/release-intents.ts";
import { resolveProjectServerTargets } from "#projects/director/release/server-targets.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { describeReleaseStanding, type ReleaseStanding } from "#workbench/studio/security/check-project.ts";
import type { DockedBrowserAgent } from "../../browser/core/contract.ts";
import { hasCodingProgram, programForTask } from "../../ide-bridge/bridge-programs.ts";
import { postBridgeMessage } from "../../ide-bridge/bridge-methods.ts";
import { changeProjectInfo } from "../../ide-bridge/bridge-state.ts";
import { markDirectorQaTerminalVerdictEmitted } from "../director-mode.ts";

type ReleaseSource = "host_ui" | "agent_tool" | "voice_or_chat" | "auto_gate";

interface RequestOrigin {
  source?: ReleaseSource;
  /** The browser itself says that the owner has pressed the button: `event.isTrusted`. */
  userGestureTrusted?: boolean;
}

interface ReleaseOrder {
  standing: ReleaseStanding | undefined;
  /** The one at work, unless the owner says yes to another. */
  project: SyncedProjectInfo | null;
}

type ReleaseModeChange = { state: DirectorProjectRecord } & ({ ok: true } | { ok: false; blockedReason: string });

const needsClick = "🔒 [PHYSICAL HOST-UI CLICK REQUIRED]:";

/** Anybody may have the owner asked first; only his own click lets the studio go live without that. */
export async function setProjectDirectorReleaseMode(
  agent: DockedBrowserAgent,
  mode: ReleaseMode,
  { source = "agent_tool", userGestureTrusted = false }: RequestOrigin = {},
): Promise<ReleaseModeChange> {
  const isAllowed = mode === "review_before_live" || (source === "host_ui" && userGestureTrusted);
  if (isAllowed) changeProjectInfo(agent, { directorReleaseMode: mode });
  const state = setDirectorReleaseMode(agent.projectInfo, isAllowed ? mode : "review_before_live");
  agent.emit();
  if (isAllowed) return { ok: true, state };
  return {
    ok: false, state,
    blockedReason: 'Switching into "🚀 Full Auto to Live" requires a physical mouse click on the toggle in Vyra Bot Host UI (voice/chat may only downgrade to "🛡️ Review Before Live").',
  };
}

/** The folders whose order is being written. */
const underWay = new Set<string>();

/** Has the coding program put the tested build on the live server. Gives what the owner or the model reads. Throws when the order doesn't get through. */
export async function triggerLiveServerDeployment(
  agent: DockedBrowserAgent,
  reason = "",
  // The owner may turn to another project while the checkpoint is saved.
  { source = "auto_gate", userGestureTrusted = false, standing, project = agent.projectInfo }: RequestOrigin & Partial<ReleaseOrder> = {},
): Promise<string> {
  if (source === "voice_or_chat" || source === "agent_tool") {
    return `${needsClick} For production safety, Live Server deployment cannot be triggered by voice or chat text. Click **"🚀 Push Live Now"** directly in Vyra Bot's top Bridge Bar!`;
  }
  if (source === "host_ui" && !userGestureTrusted) return `${needsClick} Main-process IPC Firewall rejected non-physical Push Live Now trigger.`;
  // Whichever the owner connects later would find the order, and put online what there is by then.
  if (!hasCodingProgram(agent)) throw new Error("No coding program is connected to put it online. You connect one in the dock's tab “Coding”.");
  const folder = project?.projectPath ?? "";
  // Until the checkpoint is saved, it still waits for the owner's yes, here and on his phone.
  if (underWay.has(folder)) throw new Error("The order for it is on its way already.");
  underWay.add(folder);
  return orderDeployment(agent, reason, { source, standing, project }).finally(() => underWay.delete(folder));
}

async function orderDeployment(
  agent: DockedBrowserAgent, reason: string, { source, standing, project }: ReleaseOrder & { source: ReleaseSource },
): Promise<string> {
  const { testServerUrl, liveServerUrl } = resolveProjectServerTargets(project);
  const live = liveServerUrl || "live production server";
  const folder = project?.projectPath ?? "";
  // The owner may order it at any time, also before everything is tested.
  const grounds = source === "auto_gate"
    ? `All plan phases and Local Test Server (${testServerUrl}) QA checks passed with zero unresolved errors`
    : "The project's owner has ordered this with a click in the studio";
  const { isReady, text: found } = standing ?? describeReleaseStanding(folder);
  const checkpoint = await saveCheckpoint(folder);
  await postBridgeMessage(agent, {
    sender: "daravor",
    type: "deploy_to_live",
    title: `🚀 Deploy ${isReady && source === "auto_gate" ? "Verified Build" : "the Build"} to Live Server (${live})`,
    content: `${grounds}${reason && ` (${reason})`}. ${found} Run final production build checks, commit & push/deploy to the live production server (${live}), and send a \`live_deploy_ready\` Bridge signal with url="${liveServerUrl || "<its address>"}" so Vyra Bot can verify the live website.`,
    url: liveServerUrl,
    status: "open",
    ...(folder && { projectPath: folder }),
  });
  setDirectorStage(project, "deploying_live");
  if (folder === (agent.projectInfo?.projectPath ?? "")) markDirectorQaTerminalVerdictEmitted(agent);
  agent.logActivity("direct_zerudoravoz", `🚀 Dispatched Live Server Deployment directive to Zerudoravoz for ${live}`, { url: live });
  const { name, isThere } = programForTask(agent, folder || undefined);
  const isLate = isThere ? "" : ` But ${name} isn't running: it gets the order once it is.`;
  return `Dispatched \`deploy_to_live\` over the Zerudoravoz Bridge for ${live}. Once Zerudoravoz finishes deploying and signals \`live_deploy_ready\`, Vyra Bot will automatically open ${live} and verify the live site!${isLate} ${checkpoint}`;
}

/** The way back. Gives what the owner reads about it. */
async function saveCheckpoint(cwd: string): Promise<string> {
  const saved = cwd ? await getShellBridge()?.checkpointCreate?.({ cwd, label: "Before going live" }).catch(asFailure) : null;
  if (saved?.ok) return "The files as they are now are saved as a checkpoint.";
  return `No checkpoint of the files was saved${saved?.error ? `: ${saved.error}` : "."}`;
}
