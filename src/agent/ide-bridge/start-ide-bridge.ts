/*
 * Connects an agent to the host's bridge for as long as the window lives. The whole state is
 * loaded once at the start and again at each reconnect, and pushed updates come in between; both
 * go through takeBridgeUpdate, whose emit wakes the followers. Polling, intake and the passing of
 * turns and tasks run only in the owner's main window, so that no request is handled twice. The
 * agent also answers which live site a local address stands for.
 */
import { hostOf } from "#common/net/address.ts";
import { isLoopbackHost } from "#common/net/private-address.ts";
import { registerCanonicalSiteHook } from "#knowledge/sites/site-address.ts";
import { getShellBridge, getShellConnection } from "#platform/shell/shell-bridge.ts";
import { runInOwnersMainWindow } from "#platform/windows/owners-main-window.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { classifyServerEnvironment, getCanonicalProjectDomain, resolveProjectServerTargets } from "#projects/director/release/server-targets.ts";
import { dockedBrowserAgent } from "../browser/core/docked-browser-agent.ts";
import type { WritableAgent } from "../browser/core/contract.ts";
import { wholeProjectAtWork } from "../task/take-task-facts.ts";
import type { BridgeFields } from "./bridge-fields.ts";
import { checkPendingOpenBridgeFixOnStartup } from "./bridge-intake.ts";
import { stopCodingProgram } from "./bridge-methods.ts";
import { infoOfProject, takeBridgeUpdate } from "./bridge-state.ts";
import { followCodingPlatforms } from "./coding-platforms.ts";
import { followOwnersTalk } from "./owners-talk.ts";
import { pollRemoteBridge, remoteBridge } from "./remote-bridge.ts";
import { followWaitingTasks } from "./waiting-tasks.ts";

/** Every window shows how the bridge stands; what coding programs ask, the main one of all browsers takes up. Gives back what ends that. */
export function startIdeBridge(agent: WritableAgent<BridgeFields> = dockedBrowserAgent): () => void {
  const shell = getShellBridge();
  // Stays true once a state has loaded. Until then an empty program list means "not told yet", not
  // "none connected".
  let hasHostTold = false;
  const isKnown = () => hasHostTold;
  const load = async () => {
    const state = await shell?.bridgeGetState?.().catch(() => null);
    // Set before the state is taken: the emit in takeBridgeUpdate runs the followers at once, and
    // they ask isKnown. A failed load leaves it as it was.
    hasHostTold ||= Boolean(state);
    if (state) takeBridgeUpdate(agent, state);
  };
  const followRemote = () => {
    agent.remoteBridgeUrl = remoteBridge.getState().address;
    agent.emit();
  };
  agent.bridgeLocalUrl = shell?.bridgeGetState ? location.origin : "";
  followRemote();
  // Not awaited: the listeners below are all in place before its answer is taken.
  void load();
  const stops = [
    registerCanonicalSiteHook((address) => liveSiteOf(agent, address)),
    shell?.onBridgeUpdate?.((update) => takeBridgeUpdate(agent, update)),
    // While the host was away, its events were lost.
    getShellConnection()?.status.subscribe((status) => status === "connected" && void load()),
    remoteBridge.subscribe(followRemote),
    onWindowEvent("daravor-stop-coding-program", (stop) => void stopCodingProgram(agent, stop)),
    runInOwnersMainWindow(() => pollRemoteBridge(agent)),
    runInOwnersMainWindow(() => checkPendingOpenBridgeFixOnStartup(agent)),
    runInOwnersMainWindow(() => followOwnersTalk(agent)),
    runInOwnersMainWindow(() => followWaitingTasks(agent, isKnown)),
    runInOwnersMainWindow(() => followCodingPlatforms(agent, isKnown)),
  ];
  // Without a host, some entries are undefined, hence the optional call.
  return () => stops.forEach((stop) => stop?.());
}

/** What is learned on the project's local server counts for its live site. The owner's network also has machines of other kinds, such as his printer. */
function liveSiteOf(agent: Pick<BridgeFields, "projectInfo">, address: string): string {
  const project = wholeProjectAtWork();
  // The check on project matters: given null, infoOfProject would hand back whatever the agent has
  // open.
  const info = project && infoOfProject(agent, project);
  const isOfProject = isLoopbackHost(hostOf(new URL(address))) || classifyServerEnvironment(address, resolveProjectServerTargets(info)) === "test_server";
  // "" leaves the address to count for its own host.
  return info && isOfProject ? getCanonicalProjectDomain(info) : "";
}
