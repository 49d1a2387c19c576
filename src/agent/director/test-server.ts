import type { DockedBrowserAgent } from "#agent/browser/core/contract.ts";
import { parseWebAddress } from "#common/net/address.ts";
import { isLocalServerUrl } from "#common/net/local-server.ts";
import type { DevServerReply } from "#common/operations/coder-operations.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { moveToServer, resolveProjectServerTargets, type ProjectServers } from "#projects/director/release/server-targets.ts";

export type TestServer = Pick<DevServerReply, "ok" | "url" | "running" | "error" | "isPortTaken" | "hasNothingToServe">;

interface WantedServer {
  /** The page that is to be tested, "" where nobody has named one. */
  named: string;
  /** Where tests of the project begin otherwise. */
  usual: string;
}

/** In safe mode the owner decides whether it starts: the model's own tool asks him. */
export async function startTestServer(
  agent: Pick<DockedBrowserAgent, "isSafeModeInForce">, folder: string | undefined, { named, usual }: WantedServer, sessionId: string,
): Promise<TestServer | null> {
  const manage = getShellBridge()?.qaManageDevServer;
  if (!manage || !folder) return null;
  const port = Number(parseWebAddress(named || usual)?.port);
  const request = { action: agent.isSafeModeInForce(sessionId) ? "status" : "start", cwd: folder } as const;
  const server: TestServer = await manage({ ...request, ...(port && { portHint: port }) }).catch(asFailure);
  // At the address that was named, its own server runs already. Elsewhere it is another app's.
  if (server.isPortTaken) return named ? { ok: true, running: true } : manage(request).catch(asFailure);
  return server;
}

/** The named page, where its server has really come up. "" when nobody knows. */
export function testAddress(named: string, server: TestServer | null): string {
  return server?.url ? moveToServer(named || server.url, server.url) : named;
}

/** The server that the project names itself; "" where only the settings have one, which any other app may use. */
export function ownTestServer(project: ProjectServers | null): string {
  const isNamed = Boolean(project?.testServerUrl?.trim()) || isLocalServerUrl(project?.targetUrl ?? "");
  return isNamed ? resolveProjectServerTargets(project).testServerUrl : "";
}

/** Where the project's app answers now, else where its tests begin. */
export async function findTestServer({ projectInfo }: Pick<DockedBrowserAgent, "projectInfo">): Promise<string> {
  const own = ownTestServer(projectInfo);
  if (own && !isLocalServerUrl(own)) return own;
  // It may have another port than yesterday.
  const cwd = projectInfo?.projectPath;
  const server = cwd ? await getShellBridge()?.qaManageDevServer?.({ action: "status", cwd }).catch(() => null) : null;
  return server?.url || own || resolveProjectServerTargets(projectInfo).testServerUrl;
}
