/*
 * Runs the page's connection, and the bridge over it, against a real StudioServer. Every test
 * begins with a server and a folder of its own. `connect` first fetches the opening address for
 * the cookie and the pass that the socket must bring along. The restart test puts a second server
 * into the shared variable, and that is the one closed at the end.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import type { PageWindow } from "../../../host/operations/operation-family.ts";
import { builtPage } from "../../../host/server/built-page.ts";
import { StudioServer } from "../../../host/server/studio-server.ts";
import { bridgeOver } from "./shell-bridge.ts";
import { ShellConnection } from "./shell-connection.ts";

let folder: string;
let server: StudioServer;
let pageWindow: PageWindow;
let cookie: string;
let pass: string;

/** Connects as a browser does that has opened the printed address. */
class BrowserSocket extends WebSocket {
  constructor(address: string, pass: string) {
    super(address, pass, { origin: address.replace(/^ws(.*)\/socket.*$/, "http$1"), headers: { cookie } });
    // An "error" event without a listener would be thrown, and attempts do fail while the host is
    // down. The close that follows starts the next one.
    this.on("error", () => {});
  }
}
vi.stubGlobal("WebSocket", BrowserSocket);

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), "daravor-shell-"));
  server = await startServer(0);
});

afterEach(async () => {
  await server.close();
  rmSync(folder, { recursive: true });
});

test("the bridge offers what the host has, and tells what the host reports", async () => {
  const connection = await connect();
  const bridge = bridgeOver(connection, await connection.offer);
  expect(bridge.vaultList).toBeUndefined();
  expect(await bridge.projectReadFile?.("/project", "PLAN.md")).toBe("/project/PLAN.md");
  expect(await bridge.invoke("recall:fts5-delete", { docId: "1" })).toEqual({ ok: true });
  await expect(bridge.projectReadFile?.("/project", "broken")).rejects.toThrow("The disk is broken.");

  const onEvent = vi.fn();
  const stop = bridge.onDockedViewEvent?.(onEvent);
  const onPicture = vi.fn();
  connection.onPicture(onPicture);
  pageWindow.sendEvent("onDockedViewEvent", { webContentsId: 1, type: "destroyed" });
  pageWindow.sendPicture(new Uint8Array([1, 2]));
  // The event went first over the same socket, so once the picture is here the event must have
  // been told too.
  await vi.waitFor(() => expect(onPicture).toHaveBeenCalledWith(new Uint8Array([1, 2]).buffer));
  expect(onEvent).toHaveBeenCalledExactlyOnceWith({ webContentsId: 1, type: "destroyed" });
  stop?.();
});

test("the connection comes back after a restart of the host and sends what was called meanwhile", async () => {
  const connection = await connect();
  await connection.offer;
  const unanswered = connection.call("projectReadFile", ["/project", "slow"]);
  const port = Number(new URL(server.openingAddress).port);
  // The expectation is attached before the server has closed, so the rejection never goes
  // unhandled.
  await Promise.all([server.close(), expect(unanswered).rejects.toThrow("stopped before it answered")]);
  expect(connection.status.getState()).toBe("lost");

  // Made while the connection is lost, so it's kept until the next hello.
  const waiting = connection.call("projectReadFile", ["/project", "PLAN.md"]);
  // The connection keeps its address, so the new server has to take the old port.
  server = await startServer(port);
  expect(await waiting).toBe("/project/PLAN.md");
});

async function startServer(port: number): Promise<StudioServer> {
  const started = new StudioServer({
    port,
    sessionsFile: join(folder, "sessions"),
    page: builtPage(folder),
    families: [
      (openWindow) => {
        // Keeps the window at hand, so that the tests can send events and pictures as the host.
        pageWindow = openWindow;
        return { projectReadFile: readFile, "recall:fts5-delete": async () => ({ ok: true }) };
      },
    ],
    routes: [],
  });
  await started.listen();
  return started;
}

async function readFile(projectPath: string, relativePath: string): Promise<string> {
  if (relativePath === "slow") await new Promise(() => {});
  if (relativePath === "broken") throw new Error("The disk is broken.");
  return `${projectPath}/${relativePath}`;
}

async function connect(): Promise<ShellConnection> {
  // Cookie and pass are in the headers of the redirect itself, so it must not be followed.
  const { headers } = await fetch(server.openingAddress, { redirect: "manual" });
  cookie = headers.get("set-cookie")?.split(";")[0] ?? "";
  pass = headers.get("location")?.split("#pass=")[1] ?? "";
  return new ShellConnection(`ws://${new URL(server.openingAddress).host}/socket?window=1`, () => pass);
}
