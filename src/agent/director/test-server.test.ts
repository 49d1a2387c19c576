// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { DevServerReply } from "#common/operations/coder-operations.ts";
import { getShellBridge, setShellBridge } from "#platform/shell/shell-bridge.ts";
import type { ProjectServers } from "#projects/director/release/server-targets.ts";
import { findTestServer, ownTestServer, startTestServer, testAddress } from "./test-server.ts";

const usual = "http://localhost:3000";

it.each<[what: string, project: ProjectServers, reply: Partial<DevServerReply>, started: string, found: string]>([
  ["runs elsewhere than apps usually do", {}, { running: true, url: "http://localhost:5173" }, "http://localhost:5173/", "http://localhost:5173"],
  ["has no server", {}, { ok: false }, usual, usual],
  ["is run by its owner", { testServerUrl: "localhost:4000" }, { ok: false, isPortTaken: true }, "http://localhost:4000", "http://localhost:4000"],
])("finds an app that %s", async (_what, project, reply, started, found) => {
  setShellBridge({ ...getShellBridge(), qaManageDevServer: async () => ({ ok: true, cwd: "/tea", ...reply }) } as never);
  const named = ownTestServer(project);
  const server = await startTestServer({ isSafeModeInForce: () => false }, "/tea", { named, usual }, "chat");
  expect(testAddress(named, server) || usual).toBe(started);
  expect(await findTestServer({ projectInfo: { projectName: "Tea", projectPath: "/tea", syncedAt: 0, routes: [], keyFiles: [], ...project } })).toBe(found);
});
