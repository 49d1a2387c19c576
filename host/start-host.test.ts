import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { WebSocket } from "ws";
import { operationArguments } from "#common/operations/operation-arguments.ts";
import { explainFailedStart } from "./explain-failed-start.ts";
import { builtPage } from "./server/built-page.ts";
import { startHost, type RunningHost } from "./start-host.ts";

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "daravor-host-"));
});

afterEach(() => rmSync(folder, { recursive: true }));

function start(port: number, name = "data") {
  return startHost({ port, dataFolder: join(folder, name), chromiumFlags: [], page: builtPage(folder) });
}

/** There on computers that have the program for it, such as the one that can start a newer studio. */
const needsProgram = ["bridgeStartAppTunnel", "bridgeStopAppTunnel", "fleetCheckUpdates", "fleetSelfUpdate", "fleetPublishGithubRelease"];

/** A window's socket, and what the host says first. */
async function connect(host: RunningHost): Promise<{ socket: WebSocket; greeting: unknown }> {
  const { origin, host: address } = new URL(host.openingAddress);
  const { headers } = await fetch(host.openingAddress, { redirect: "manual" });
  const cookie = headers.get("set-cookie")?.split(";")[0] ?? "";
  const pass = headers.get("location")?.split("#pass=")[1] ?? "";
  const socket = new WebSocket(`ws://${address}/socket?window=1`, pass, { origin, headers: { cookie } });
  const greeting = await new Promise((resolve) => socket.once("message", (data) => resolve(JSON.parse(String(data)))));
  return { socket, greeting };
}

test("the host offers every operation that it can have", async () => {
  const host = await start(0);
  const { greeting } = await connect(host);
  expect(greeting).toEqual({
    hello: {
      operations: expect.toSatisfy(hasAllOperations),
      events: ["onDockedViewEvent", "onOllamaSetupProgress", "onLlamaCppSetupProgress", "onSystemHeartbeat",
        "onWindowUnknown", "onMainWindowChosen", "onBroadcastElsewhere", "onChatsAtWorkElsewhere", "onBridgeUpdate", "onSpeechModelProgress", "onAtlasChanged", "onAtlasAssignmentUpdated", "onAtlasDragStart", "onSystemGuardDetail",
        "onFleetDoorChange", "onFleetPeerRequest", "onFleetPeerGone", "onWebsiteQuestion", "onStudioRestart"],
    },
  });
  await host.close();
});

function hasAllOperations(names: string[]): boolean {
  return [...names.filter((name) => !needsProgram.includes(name)), ...needsProgram].sort().join() === [...operationArguments.keys()].sort().join();
}

test("what a project's programs print is told without the owner's secrets", async () => {
  const host = await start(0);
  const { socket } = await connect(host);
  const ask = (name: string, request: object) => new Promise<{ project: { path: string }; output: string }>((resolve) => {
    socket.on("message", (data) => {
      const { reply, value } = JSON.parse(String(data));
      if (reply === name.length) resolve(value);
    });
    socket.send(JSON.stringify({ call: name.length, name, args: [request] }));
  });
  const { project } = await ask("projectsCreate", { name: "tea" });
  const tool = join(project.path, "node_modules/.bin/prettier");
  mkdirSync(dirname(tool), { recursive: true });
  writeFileSync(tool, "#!/bin/sh\ncat .env", { mode: 0o700 });
  writeFileSync(join(project.path, ".env"), "STRIPE_KEY=sk_live_aB3dE5gH7jK9mN1pQ3sT5vW7");
  const { output } = await ask("studioFormatOrLint", { cwd: project.path, relPath: "a.ts", tool: "prettier" });
  expect(output).toBe("STRIPE_KEY=•••");
  await host.close();
});

test("a start on a port in use says what to do, and leaves the data folder free", async () => {
  const other = createServer((_request, response) => void response.end("Something else"));
  await new Promise<void>((resolve) => other.listen(0, "127.0.0.1", resolve));
  const { port } = other.address() as AddressInfo;
  await expect(start(port).catch((error) => explainFailedStart(error, port))).resolves.toBe(
    `Another program uses port ${port}. End it, or choose another port with DARAVOR_PORT.`,
  );
  await new Promise((resolve) => other.close(resolve));

  const host = await start(port);
  for (const name of ["data", "other-data"]) {
    await expect(start(port, name).catch((error) => explainFailedStart(error, port))).resolves.toBe(
      `The studio already runs. Open http://127.0.0.1:${port}/ in the browser in which you use it.`,
    );
  }
  await host.close();
});
