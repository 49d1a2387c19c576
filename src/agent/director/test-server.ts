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

/** Where only the owner can decide whether it starts, the model's own tool asks him. */
export async function startTestServer(folder: string | undefined, { named, usual }: WantedServer, mayStart: boolean): Promise<TestServer | null> {
  const manage = getShellBridge()?.qaManageDevServer;
  if (!manage || !folder) return null;
  const port = Number(parseWebAddress(named || usual)?.port);
  const request = { action: mayStart ? "start" : "status", cwd: folder } as const;
  const server: TestServer = await manage({ ...request, ...(port && { portHint: port }) }).catch(asFailure);
  if (!server.isPortTaken) return server;
  // The owner may have started it himself. Elsewhere it is another app's.
  const url = named || usual;
  return (await isOwnServer(folder, url)) ? { ok: true, running: true, url } : manage(request).catch(asFailure);
}

/** Whether the project's own program answers there. */
export async function isOwnServer(cwd: string, url: string): Promise<boolean> {
  const reply = await getShellBridge()?.qaServesProject?.({ cwd, url }).catch(() => null);
  return reply?.ok === true && reply.isOwn === true;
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

/** Where the project's own app answers, started for that; `reason` says why it doesn't. */
export async function findTestServer(
  agent: Pick<DockedBrowserAgent, "projectInfo" | "isSafeModeInForce">, sessionId: string, folder = agent.projectInfo?.projectPath,
): Promise<{ url: string; reason: string }> {
  const { projectInfo } = agent;
  const own = ownTestServer(projectInfo);
  if (own && !isLocalServerUrl(own)) return { url: own, reason: "" };
  const usual = resolveProjectServerTargets(projectInfo).testServerUrl;
  const server = await startTestServer(folder, { named: own, usual }, !agent.isSafeModeInForce(sessionId));
  // Without a folder, nobody but the owner can say where it runs.
  if (!server) return { url: own, reason: own ? "" : "The project has no folder on this computer" };
  if (server.ok && server.url) return { url: server.url, reason: "" };
  return { url: "", reason: server.error ?? 'It isn\'t running, and in Safe Mode only the owner has it started: "manage_qa_dev_server" asks him' };
}
