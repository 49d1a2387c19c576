// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { DevServerReply } from "#common/operations/coder-operations.ts";
import { getShellBridge, setShellBridge } from "#platform/shell/shell-bridge.ts";
import type { ProjectServers } from "#projects/director/release/server-targets.ts";
import { findTestServer, ownTestServer, startTestServer, testAddress } from "./test-server.ts";

const usual = "http://localhost:3000";

// Each request to start the server uses up one reply. In the third row port 3000 is taken and not
// by the project, so a second request without a port hint gets 3001.
it.each<[what: string, project: ProjectServers, own: { replies: Partial<DevServerReply>[]; isOwn?: boolean }, found: string]>([
  ["runs elsewhere than apps usually do", {}, { replies: [{ running: true, url: "http://localhost:5173" }] }, "http://localhost:5173"],
  ["is run by its owner", { testServerUrl: "localhost:4000" }, { replies: [{ ok: false, isPortTaken: true }], isOwn: true }, "http://localhost:4000"],
  ["has another company's app at its usual port", { targetUrl: usual }, { replies: [{ ok: false, isPortTaken: true }, { url: "http://localhost:3001" }], isOwn: false }, "http://localhost:3001"],
  ["doesn't start", { targetUrl: usual }, { replies: [{ ok: false, isPortTaken: true }, { ok: false, error: "No such script" }], isOwn: false }, ""],
])("finds an app that %s", async (_what, project, { replies, isOwn = false }, found) => {
  // A fresh copy for each run, since `shift` empties it and both functions below need the row's
  // replies from the start.
  const left = () => [...replies];
  let next = left();
  // The reply is spread last, so a row names only what differs from a plain success.
  setShellBridge({
    ...getShellBridge(), qaManageDevServer: async () => ({ ok: true, cwd: "/tea", ...next.shift() }), qaServesProject: async () => ({ ok: true, isOwn }),
  } as never);
  const agent = { isSafeModeInForce: () => false, projectInfo: { projectName: "Tea", projectPath: "/tea", syncedAt: 0, routes: [], keyFiles: [], ...project } };
  const named = ownTestServer(project);
  const server = await startTestServer("/tea", { named, usual }, true);
  expect(server?.ok ? testAddress(named, server) : "").toBe(found && new URL(found).href);
  next = left();
  // Here the server's address comes back as it was reported, without that slash.
  expect(await findTestServer(agent, "chat")).toEqual({ url: found, reason: found ? "" : "No such script" });
});
