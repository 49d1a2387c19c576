import { existsSync } from "node:fs";
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { createServer, type AddressInfo } from "node:net";
import { join } from "node:path";
import { DevServers } from "../coder/servers/dev-servers.ts";
import type { RunningPrograms } from "../programs/running-programs.ts";
import { surroundingsWithoutData } from "./app-copy.ts";
import sealScript from "./seal.js?raw";

const longestStartMs = 60_000;

/** The server of a copied app. Once it runs, nothing that the app does reaches anybody. */
export class SealedApp {
  readonly url: string;
  readonly #trial: string;
  readonly #folder: string;
  readonly #servers: DevServers;

  /** Rejects with the reason why the app doesn't start. */
  static async start(programs: Pick<RunningPrograms, "start">, folder: string, trial: string): Promise<SealedApp> {
    await mkdir(trial, { recursive: true });
    const seal = join(trial, "seal.cjs");
    await writeFile(seal, sealScript);
    const env = { ...surroundingsWithoutData(), DARAVOR_TRIAL: trial, NODE_OPTIONS: `--require "${seal.replaceAll("\\", "\\\\")}"`, NEXT_TELEMETRY_DISABLED: "1", ASTRO_TELEMETRY_DISABLED: "1" };
    const sealed: Pick<RunningPrograms, "start"> = {
      start: (program, args, options) => programs.start(program, args, { ...options, env: { ...options.env, ...env } }),
    };
    const servers = new DevServers(sealed);
    const portHint = await findFreePort();
    const deadline = performance.now() + longestStartMs;
    for (;;) {
      const reply = await servers.manage({ action: "start", portHint }, folder);
      if (reply.ok && reply.url) {
        const app = new SealedApp(reply.url, { trial, folder, servers });
        // Plain pages reach nothing.
        if (reply.pid === undefined || app.#hasOpened(new URL(app.url).port)) {
          await writeFile(join(trial, "shut"), "");
          return app;
        }
        await app.end();
        throw new Error("Its server isn't a program of Node.js, so nobody can tell whom it would reach");
      }
      const mayComeYet = reply.pid !== undefined && (await servers.manage({ action: "status" }, folder)).pid !== undefined;
      if (mayComeYet && performance.now() < deadline) continue;
      await servers.manage({ action: "stop" }, folder);
      throw new Error([reply.error, ...(reply.recentLogs ?? []).slice(-8)].filter(Boolean).join("\n"));
    }
  }

  private constructor(url: string, { trial, folder, servers }: { trial: string; folder: string; servers: DevServers }) {
    this.url = url;
    this.#trial = trial;
    this.#folder = folder;
    this.#servers = servers;
  }

  /** Whether an address belongs to one of the servers that the copy has started. */
  isOwn({ hostname, port, origin }: URL): boolean {
    const isHere = /^(?:localhost|127\.0\.0\.1|\[::1\])$/.test(hostname);
    return origin === new URL(this.url).origin || (isHere && this.#hasOpened(port));
  }

  /** Where it has wanted to go since it runs. */
  async refused(): Promise<string[]> {
    return (await readFile(join(this.#trial, "refused"), "utf8").catch(() => "")).split("\n").filter(Boolean);
  }

  async end(): Promise<void> {
    await this.#servers.manage({ action: "stop" }, this.#folder);
  }

  #hasOpened(port: string): boolean {
    return port !== "" && existsSync(join(this.#trial, `own-${port}`));
  }
}

function findFreePort(): Promise<number> {
  return new Promise((resolve, reject) => {
    const server = createServer().once("error", reject);
    server.listen(0, "127.0.0.1", () => {
      const { port } = server.address() as AddressInfo;
      server.close(() => resolve(port));
    });
  });
}
