import { existsSync } from "node:fs";
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { createServer, type AddressInfo } from "node:net";
import { join } from "node:path";
import { DevServers } from "../coder/servers/dev-servers.ts";
import type { RunningPrograms } from "../programs/running-programs.ts";
import { surroundingsWithoutData } from "./app-copy.ts";
import sealScript from "./seal.js?raw";

const longestStartMs = 60_000;

/** The web is asked anew each time, by whoever needs it. */
const webPort = /:(?:80|443)$/;

/** The server of a copied app. Nothing that the app does reaches anybody. */
export class SealedApp {
  readonly url: string;
  readonly #trial: string;
  readonly #folder: string;
  readonly #servers: DevServers;
  readonly #refusedAtStart: readonly string[];

  /** Rejects with the reason why the app doesn't start. */
  static async start(programs: Pick<RunningPrograms, "start">, folder: string, trial: string): Promise<SealedApp> {
    await mkdir(trial, { recursive: true });
    const seal = join(trial, "seal.cjs");
    await writeFile(seal, sealScript);
    const env = { ...surroundingsWithoutData(), NODE_OPTIONS: `--require ${JSON.stringify(seal)}`, NPM_CONFIG_UPDATE_NOTIFIER: "false", NEXT_TELEMETRY_DISABLED: "1", ASTRO_TELEMETRY_DISABLED: "1" };
    const sealed: Pick<RunningPrograms, "start"> = {
      start: (program, args, options) => programs.start(program, args, { ...options, env: { ...options.env, ...env } }),
    };
    const servers = new DevServers(sealed);
    const portHint = await findFreePort();
    const deadline = performance.now() + longestStartMs;
    for (;;) {
      const reply = await servers.manage({ action: "start", portHint }, folder);
      if (reply.ok && reply.url) {
        // Plain pages reach nothing.
        if (reply.pid === undefined || hasOpened(trial, new URL(reply.url).port)) {
          await writeFile(join(trial, "shut"), "");
          return new SealedApp(reply.url, { trial, folder, servers, refusedAtStart: await refusedIn(trial) });
        }
        await servers.manage({ action: "stop" }, folder);
        throw new Error("Its server isn't a program of Node.js, so nobody can tell whom it would reach");
      }
      const mayComeYet = reply.pid !== undefined && (await servers.manage({ action: "status" }, folder)).pid !== undefined;
      if (mayComeYet && performance.now() < deadline) continue;
      await servers.manage({ action: "stop" }, folder);
      const needed = findMissed(trial, await refusedIn(trial));
      throw new Error([reply.error, needed && `It wanted to reach ${needed}, which a test may not`, ...(reply.recentLogs ?? []).slice(-8)].filter(Boolean).join("\n"));
    }
  }

  private constructor(url: string, { trial, folder, servers, refusedAtStart }: { trial: string; folder: string; servers: DevServers; refusedAtStart: readonly string[] }) {
    this.url = url;
    this.#trial = trial;
    this.#folder = folder;
    this.#servers = servers;
    this.#refusedAtStart = refusedAtStart;
  }

  /** Whether an address belongs to one of the servers that the copy has started. */
  isOwn({ hostname, port, origin }: URL): boolean {
    const isHere = /^(?:localhost|127\.0\.0\.1|\[::1\])$/.test(hostname);
    return origin === new URL(this.url).origin || (isHere && hasOpened(this.#trial, port));
  }

  /** What it couldn't reach as it started, and may not try again. */
  get missing(): string | undefined {
    return findMissed(this.#trial, this.#refusedAtStart);
  }

  /** Where it has wanted to go. */
  refused(): Promise<string[]> {
    return refusedIn(this.#trial);
  }

  async end(): Promise<void> {
    await this.#servers.manage({ action: "stop" }, this.#folder);
  }
}

function hasOpened(trial: string, port: string): boolean {
  return port !== "" && existsSync(join(trial, `own-${port}`));
}

async function refusedIn(trial: string): Promise<string[]> {
  return (await readFile(join(trial, "refused"), "utf8").catch(() => "")).split("\n").filter(Boolean);
}

/** Such as a database. Its own servers it may have asked before they were up. */
function findMissed(trial: string, refused: readonly string[]): string | undefined {
  return refused.find((place) => /:\d+$/.test(place) && !webPort.test(place) && !hasOpened(trial, place.replace(/.*:/, "")));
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
