/*
 * Carries out what the owner asks for in the bridge's dock, by way of the project hub, the shell
 * bridge and the agent's bridge methods. Calls that answer with ok and error are checked for ok;
 * sequences that can throw stand in a try block, where the first failure skips the steps after it.
 * Failures are shown as a toast, except that joining another studio returns the text to its
 * caller.
 */
import { dockedBrowserAgent as agent } from "#agent/browser/core/docked-browser-agent.ts";
import {
  archivePendingBridgeFixes, directZerudoravozTask, openProjectInZerudoravoz, setRemoteBridgeUrl, startAppTunnel, stopAppTunnel, tunnelTarget,
} from "#agent/ide-bridge/bridge-methods.ts";
import { parseWebAddress } from "#common/net/address.ts";
import type { BridgeProgram } from "#common/operations/bridge-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import type { CrossProjectInboxItem } from "#projects/hub/project-lists.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { withProtocol } from "#settings/provider-address.ts";
import { directPlatformRelay } from "#workbench/platforms/direct-platform-relay.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";

function tellFailure(error: string): void {
  showToast(error, { tone: "failed" });
}

/** What the watchdog took away when it stopped a program. */
export async function bringWorkBack(projectId: string): Promise<void> {
  // asFailure gives a rejected promise the same shape as a refusal, so the one check of ok below
  // covers both.
  const undone = await projectHub.undoAutopilotRollback(projectId).catch(asFailure);
  if (undone.ok) showToast("The project's files are again as the program left them.", { tone: "done" });
  else tellFailure(undone.error);
}

export async function openProject({ path }: ProjectRecord): Promise<void> {
  const opened = await openProjectInZerudoravoz(agent, path);
  if (!opened.ok) tellFailure(opened.error);
}

/** The newest delivery, where its test was stopped or cut off. */
export async function testDeliveryAgain(): Promise<void> {
  try {
    // Both modules are loaded only when a test is asked for, and side by side. A load that fails
    // ends in the catch below, like a test that fails.
    const [{ findWaitingFix }, { takeCodingAgentSignal }] = await Promise.all([
      import("#agent/director/qa/mark-verified.ts"), import("#turn/relay/coding-agent-signals.ts"),
    ]);
    // With no delivery waiting, nothing happens and nothing is said.
    const delivery = findWaitingFix(agent);
    if (delivery) await takeCodingAgentSignal(delivery);
  } catch (error) {
    tellFailure(reasonOf(error));
  }
}

/** Nobody looks at the project's deliveries any more. */
export async function endWaitingTests(projectPath: string): Promise<void> {
  try {
    await archivePendingBridgeFixes(agent, projectPath);
  } catch (error) {
    tellFailure(reasonOf(error));
  }
}

export async function disconnectProgram({ id, label, platform }: BridgeProgram): Promise<void> {
  try {
    await getShellBridge()?.bridgeRemoveProgram?.({ id });
    // Comes after the removal, so a removal that throws leaves the direct platform as it was.
    // Where another platform is the active one, it stays.
    if (directPlatformRelay.getActiveDirectPlatform()?.id === platform) directPlatformRelay.clearDirectPlatform();
    showToast(`${label} is disconnected.`);
  } catch (error) {
    tellFailure(reasonOf(error));
  }
}

/** A note from another project becomes a task. */
export async function giveNoteToProgram({ id, targetProjectId, note }: CrossProjectInboxItem): Promise<void> {
  try {
    // The first line, cut to 100 characters, is the title, and the whole note goes along as the
    // text: “Mend the cart”, a line break and “It shows 0” give the title “Mend the cart”.
    await directZerudoravozTask(agent, note.split("\n", 1)[0]?.slice(0, 100) ?? "", note, { project: projectHub.findProject(targetProjectId) });
    // The note is marked only after the task was handed over. If that throws, it keeps its status
    // and can be given again.
    await projectHub.triageCrossProjectInboxItem(targetProjectId, id, "send_to_agent");
  } catch (error) {
    tellFailure(reasonOf(error));
  }
}

/** Gives what is wrong, "" when all is well. */
export async function joinOtherStudio(address: string, token: string): Promise<string> {
  // People leave the scheme out, and a studio at home has no certificate.
  const origin = parseWebAddress(withProtocol(address))?.origin ?? address;
  // Undefined when there is no shell bridge or it can't join; the sentence in the next line is for
  // that case. A refusal brings its own error.
  const joined = await getShellBridge()?.bridgeJoinRemote?.({ address: origin, token }).catch(asFailure);
  if (!joined?.ok) return joined?.error ?? "This needs the studio's program on this computer.";
  // Set only after the join has succeeded, so a refused address doesn't replace the one in use.
  setRemoteBridgeUrl(agent, origin);
  return "";
}

export function leaveOtherStudio(): void {
  // Read before the next line empties it, since undo puts this very address back.
  const { remoteBridgeUrl } = agent;
  setRemoteBridgeUrl(agent, "");
  showToast("Tasks stay on this computer again.", { undo: () => setRemoteBridgeUrl(agent, remoteBridgeUrl) });
}

export async function showAppToOthers(isShown: boolean): Promise<void> {
  // Turning off ends with this return; otherwise a tunnel would be started right after the old one
  // was stopped.
  if (!isShown) return stopAppTunnel().catch((error: unknown) => tellFailure(reasonOf(error)));
  const started = await startAppTunnel(agent, tunnelTarget(agent, "", projectOnScreen())).catch(asFailure);
  if (!started.ok) tellFailure(started.error);
}
