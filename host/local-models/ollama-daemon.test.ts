/*
 * Tests OllamaDaemon in both of its roles: as the owner of a server that it starts itself, and as
 * the guest of one that already runs. For the first, a small script takes the place of Ollama on a
 * free port; for the second, a model server shared by the later tests does.
 */
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import type { ModelSetupProgress } from "#common/operations/local-model-operations.ts";
import { startModelServers, type ModelServers } from "../../tests/world/models/model-servers.ts";
import { freePort } from "./llama-cpp/engine-server.ts";
import { OllamaDaemon } from "./ollama-daemon.ts";

let folder: string;
let world: ModelServers;
let outsideAddress: string;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), "ollama-"));
  world = await startModelServers();
  outsideAddress = new URL(world.addresses.ollama).host;
});
afterAll(async () => {
  await world.close();
  rmSync(folder, { recursive: true });
});

/** An "ollama" that answers where its environment says. */
function installProgram(script: string): string {
  const path = join(folder, "ollama");
  // The first line names the Node.js that runs the tests, so the script starts as a program of its
  // own without a search for "node". A later call overwrites the earlier script.
  writeFileSync(path, `#!${process.execPath}\n${script}`);
  chmodSync(path, 0o755);
  return path;
}

it("starts the installed Ollama, and ends it again", async () => {
  // One answer serves for all paths: the check for life needs only its status, and the unloading
  // before the end reads it as an empty list of models.
  const program = installProgram(`
    const { hostname, port } = new URL("http://" + process.env.OLLAMA_HOST);
    if (process.argv[2] === "serve") {
      require("node:http").createServer((_, response) => response.end('{"models":[]}')).listen(port, hostname);
    }`);
  const address = `127.0.0.1:${await freePort(0)}`;
  const daemon = new OllamaDaemon({ findOllama: () => program, address });
  expect(await daemon.start()).toEqual({ ok: true });
  expect((await fetch(`http://${address}/api/version`)).ok).toBe(true);
  expect(await daemon.stop()).toEqual({ ok: true });
  await expect(fetch(`http://${address}/api/version`)).rejects.toThrow();
});

it("says what to do when there is no Ollama, or it doesn't start", async () => {
  const address = `127.0.0.1:${await freePort(0)}`;
  expect(await new OllamaDaemon({ findOllama: () => null, address }).start()).toMatchObject({
    ok: false, error: expect.stringContaining("Install it from ollama.com/download"),
  });
  // This one exits at once. The daemon then forgets the process and stops waiting, long before its
  // limit of 20 seconds.
  const program = installProgram("process.exit(1);");
  expect(await new OllamaDaemon({ findOllama: () => program, address }).start()).toMatchObject({
    ok: false, error: expect.stringContaining("ollama serve"),
  });
});

it("uses a server that was started elsewhere, and leaves it running with its memory freed", async () => {
  // With no program to find, the start can succeed only by noticing the server that is there.
  const daemon = new OllamaDaemon({ findOllama: () => null, address: outsideAddress });
  expect(await daemon.start()).toEqual({ ok: true });
  world.ollama.loaded.add("qwen2.5-coder:7b");
  // The daemon has no process of its own to end here, so it unloads the models, sees that the
  // server still answers, and says so.
  expect(await daemon.stop()).toMatchObject({ ok: false, error: expect.stringContaining("started outside the studio") });
  expect(world.ollama.loaded.size).toBe(0);
});

it("downloads a model with its progress, and tells why one didn't come", async () => {
  const daemon = new OllamaDaemon({ address: outsideAddress });
  const progress: ModelSetupProgress[] = [];
  expect(await daemon.pull("gemma4:e2b", (step) => progress.push(step))).toEqual({ ok: true });
  expect(progress).toContainEqual({
    modelId: "gemma4:e2b", step: "pulling_model", percent: 57,
    detail: "pulling 60e05f210007 (gemma4:e2b): 0.50 GB / 1.00 GB (50%)",
  });
  // The server's own words are handed on unchanged, while a download that ends too early gets a
  // message of its own.
  expect(await daemon.pull("missing:1b", () => {})).toEqual({ ok: false, error: "pull model manifest: file does not exist" });
  expect(await daemon.pull("broken:1b", () => {})).toMatchObject({ ok: false, error: expect.stringContaining("broke off") });
});
