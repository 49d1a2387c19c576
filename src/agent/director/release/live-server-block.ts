/*
 * Tells the desktop shell which hosts pages may not reach while the test server is checked, and
 * lifts that block afterwards. The agent's isLiveServerBlocked remembers which of the two was
 * asked for last.
 */
import { siteNamed } from "#common/net/address.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { directorServerDefaults } from "#projects/director/release/server-defaults.ts";
import { resolveProjectServerTargets } from "#projects/director/release/server-targets.ts";
import type { DockedBrowserAgent } from "../../browser/core/contract.ts";
import type { DirectorFields } from "../director-fields.ts";

/** While the app is tested on this computer, no page reaches its live server, whatever it sends. Else the owner could not open his own site. */
export async function blockLiveServer(agent: Pick<DockedBrowserAgent, "projectInfo"> & Pick<DirectorFields, "isLiveServerBlocked">, isBlocked: boolean): Promise<void> {
  const guard = getShellBridge()?.browserSetDirectorNetworkGuard;
  // Lifting is skipped where nothing was blocked, but blocking is sent each time, as the project
  // and its hosts may have changed.
  if (!guard || (!isBlocked && !agent.isLiveServerBlocked)) return;
  agent.isLiveServerBlocked = isBlocked;
  const { testServerUrl, liveServerUrl } = resolveProjectServerTargets(agent.projectInfo);
  const hosts = [...directorServerDefaults.getState().alwaysBlockedProductionHosts, siteNamed(liveServerUrl)];
  // Drops duplicates, the empty name and this computer's own: "shop.example", "shop.example",
  // "localhost" and "" leave just "shop.example".
  const blockedProductionHosts = [...new Set(hosts)].filter((host) => host && host !== "localhost" && host !== "127.0.0.1");
  await guard({ localTestQaActive: isBlocked, blockedProductionHosts, allowedLocalOrigin: testServerUrl }).catch((error: unknown) => {
    console.error("[DaraVor Director] the live server could not be blocked", error);
  });
}
