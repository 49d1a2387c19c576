import { sep } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { reasonOf } from "#common/text/reason-of.ts";
import type { DevServerReply, DevServerRequest } from "#common/operations/coder-operations.ts";
import type { RunningPrograms } from "../../programs/running-programs.ts";
import { isServedFrom, portsInUse } from "../../tester/who-serves.ts";
import { OutputLog } from "../output-log.ts";
import { DevServer, isListening, type RunningServer } from "./dev-server.ts";
import { howPagesRenew } from "./how-pages-renew.ts";
import { servePlainPages } from "./plain-pages.ts";
import { ServedFolder, type Surroundings } from "./served-folder.ts";
import { findScript, NothingToServe } from "./server-script.ts";

/** An agent's step ends after 30 seconds, and the answer has to come before. */
const longestStartMs = 25_000;
const settlingMs = 700;
const workLookMs = 200;
/** A server that ends so soon after it was started anew has been broken by the change before. */
const soonMs = 30_000;

/** A program that was run for its result, and has turned out to be a server. */
export interface FoundServer {
  runner: RunningServer;
  log: OutputLog;
  line: string;
  address: string;
}

/** The servers of the projects under development, at most one a folder. */
export class DevServers {
  readonly #programs: Pick<RunningPrograms, "start">;
  readonly #surroundings: Surroundings;
  readonly #served = new Map<string, ServedFolder>();
  /** Servers that are to start anew, and why the last one didn't come up. */
  readonly #waiting = new Set<ServedFolder>();
  readonly #failures = new WeakMap<ServedFolder, Partial<DevServerReply>>();

  /** Without surroundings, a server is started anew only when somebody asks for it. */
  constructor(programs: Pick<RunningPrograms, "start">, { findPages = () => [], isAtWork = () => true }: Partial<Surroundings> = {}) {
    this.#programs = programs;
    this.#surroundings = { findPages, isAtWork };
  }

  async manage({ action, scriptName, portHint }: DevServerRequest, folder: string): Promise<DevServerReply> {
    if (action === "start") return this.#start(folder, scriptName, portHint);
    if (action === "stop") return this.#stop(folder);
    const served = this.#served.get(folder);
    await served?.settle();
    const server = this.#running(folder);
    if (!server) return { ok: true, cwd: folder, running: false, ...(served && this.#failures.get(served)) };
    const about = { ok: true, cwd: folder, pid: server.runner.pid };
    const url = await server.address();
    if (!url) return { ...about, ...server.failure("The server runs, but doesn't answer yet") };
    return { ...about, running: true, url, isOutdated: server.isOutdated };
  }

  /** Has it go on as the folder's server. False where there is one already. */
  adopt({ address, line, ...found }: FoundServer, folder: string): boolean {
    if (this.#running(folder)) return false;
    const server = new DevServer({ ...found, line, startedBy: line, scriptName: undefined, portHint: Number(new URL(address).port), renewal: howPagesRenew(line), knownAddress: address });
    server.upSince = Date.now();
    this.#keep(folder, server).showAt(address);
    return true;
  }

  /** The folder whose plain pages answer at a port. Undefined where a program does, which decides itself what it shows. */
  async folderServedAt(port: number): Promise<string | undefined> {
    for (const [folder, { server }] of this.#served) {
      const address = server.runner.pid === undefined && !server.hasEnded && (await server.address());
      if (address && Number(new URL(address).port) === port) return folder;
    }
    return undefined;
  }

  close(): void {
    for (const [folder, { server }] of this.#served) {
      this.#forget(folder);
      if (server.runner.pid === undefined) void server.end();
    }
  }

  /** Ends when the pages that are shown know of all that was written in a folder before. */
  async settle(folder: string): Promise<void> {
    const near = [...this.#served].filter(([place]) => isWithin(place, folder) || isWithin(folder, place));
    await Promise.all(near.map(([, served]) => served.settle()));
  }

  async #start(folder: string, wantedScript?: string, wantedPort?: number): Promise<DevServerReply> {
    const served = this.#served.get(folder);
    await served?.settle();
    const before = served?.server;
    const other = before && !before.hasEnded ? otherScript(before, folder, wantedScript) : "";
    if (other && before?.startedBy) {
      return { ok: false, cwd: folder, error: `"${before.startedBy}" runs in this folder already, at ${await before.address()}. Stop it first, to start "${other}"` };
    }
    // So its end is none for the folder.
    if (other && before) before.isOutdated = true;
    if (before?.isOutdated) {
      await before.end();
      if (this.#served.get(folder) !== served) return { ok: false, cwd: folder, error: "The server was stopped meanwhile" };
    }
    const { scriptName, portHint } = { scriptName: wantedScript ?? before?.scriptName, portHint: wantedPort ?? before?.portHint };
    if (portHint && !this.#running(folder) && (await isListening(new URL(`http://localhost:${portHint}/`)))) {
      return { ok: false, cwd: folder, isPortTaken: true, error: `Another program uses port ${portHint}. Choose another, or none` };
    }
    const known = this.#running(folder);
    const server = known ?? this.#spawn(folder, { scriptName, portHint, line: wantedScript ? undefined : before?.line });
    // It may have come up unseen, on a port that nobody had named. One that names its address keeps it when it starts anew.
    if (!server.printsAddress) server.portHint = portHint ?? server.portHint;
    const about = { cwd: folder, pid: server.runner.pid };
    for (const deadline = performance.now() + longestStartMs; performance.now() < deadline; await pause(150)) {
      if (server.hasEnded) return { ...about, ...server.failure("The server ended before it answered") };
      let url = await server.address();
      if (url && !known) {
        server.upSince = Date.now();
        // Where another program has its port, a server names it and then ends. Of several servers, the pages' own may come last.
        await Promise.race([server.runner.ended, pause(settlingMs)]);
        url = (await server.address()) ?? url;
      }
      if (url && !server.hasEnded) {
        if (!known) this.#served.get(folder)?.showAt(url);
        return { ...about, ok: true, running: true, reused: known !== undefined, url };
      }
    }
    if (!known) void this.#awaitLate(folder, server);
    if (server.foreignAddress) return { ...about, ...server.failure(`Another program answers at ${server.foreignAddress}, the address that the server names. Choose another port, or end that program`), isPortTaken: true };
    const next = server.namesAddress ? "Ask for its status in a moment" : 'It prints no address: start it again with its port as "portHint"';
    return { ...about, ...server.failure(`The server runs, but hasn't answered within ${longestStartMs / 1000} seconds. ${next}`) };
  }

  /** It may come up when nobody waits for it any more. */
  async #awaitLate(folder: string, server: DevServer): Promise<void> {
    while (!server.hasEnded && this.#served.get(folder)?.server === server) {
      const url = await server.address();
      if (url) {
        server.upSince = Date.now();
        return this.#served.get(folder)?.showAt(url);
      }
      await pause(workLookMs, undefined, { ref: false });
    }
  }

  /** Whoever names the project means its app as well, which often has a folder of its own. */
  async #stop(folder: string): Promise<DevServerReply> {
    const within = [...this.#served].filter(([place]) => isWithin(place, folder));
    const running = within.flatMap(([place]) => this.#running(place) ?? []);
    for (const [place] of within) this.#forget(place);
    for (const server of running) await server.end();
    return { ok: true, cwd: folder, pid: running[0]?.runner.pid, running: false, hasStopped: running.length > 0 };
  }

  #running(folder: string): DevServer | undefined {
    const server = this.#served.get(folder)?.server;
    return server?.hasEnded ? undefined : server;
  }

  #forget(folder: string): void {
    this.#served.get(folder)?.close();
    this.#served.delete(folder);
  }

  #spawn(folder: string, { scriptName, portHint, line }: Pick<DevServer, "scriptName" | "portHint" | "line">): DevServer {
    const log = new OutputLog();
    const script = line ? { line, command: line } : findScript(folder, scriptName);
    if (!script) {
      const pages = servePlainPages(folder, portHint, (told) => log.add(`${told}\n`));
      return this.#keep(folder, new DevServer({ runner: pages, log, scriptName, portHint, renewal: "files" })).server;
    }
    const before = portsInUse();
    const answersAt = async (port: number) => (await before)?.has(port) === false || (await isServedFrom(folder, port)) === true || (await before) === null;
    const runner = this.#programs.start(script.line, [], {
      isShellCommand: true,
      cwd: folder,
      // Others in the network have no business in an app that is being made.
      env: { HOST: "127.0.0.1", ...(portHint && { PORT: String(portHint) }) },
      onOutput: (_source, text) => log.add(text),
    });
    return this.#keep(folder, new DevServer({ runner, log, scriptName, line, startedBy: script.line, portHint, renewal: howPagesRenew(script.command), answersAt })).server;
  }

  #keep(folder: string, server: DevServer): ServedFolder {
    const before = this.#served.get(folder);
    const served = before ?? new ServedFolder(server, { ...this.#surroundings, folder, onOutdated: () => void this.#startAnew(folder) });
    before?.takeNext(server);
    this.#served.set(folder, served);
    const startedAt = performance.now();
    void server.runner.ended.then(() => {
      const mayBeMended = server.isOutdated || (before && performance.now() - startedAt < soonMs);
      if (served.server === server && this.#served.get(folder) === served && !mayBeMended) this.#forget(folder);
    });
    return served;
  }

  /** Once nobody works there: with his next edit, it would have to start again. */
  async #startAnew(folder: string): Promise<void> {
    const served = this.#served.get(folder);
    if (!served || this.#waiting.has(served)) return;
    this.#waiting.add(served);
    while (this.#served.get(folder) === served && this.#surroundings.isAtWork(folder)) await pause(workLookMs, undefined, { ref: false });
    this.#waiting.delete(served);
    if (this.#served.get(folder) !== served || !served.server.isOutdated) return;
    const { ok, error, recentLogs } = await this.#start(folder).catch((reason: unknown) => ({ ok: false, error: reasonOf(reason), recentLogs: [] }));
    if (ok) this.#failures.delete(served);
    else this.#failures.set(served, { error, recentLogs });
  }
}

/** What was asked for, where the server that runs is none of it: plain pages may have got a program of their own since. */
function otherScript({ startedBy }: DevServer, folder: string, wantedScript: string | undefined): string {
  if (startedBy && !(wantedScript && startedBy.startsWith("npm run "))) return "";
  try {
    const wanted = findScript(folder, wantedScript)?.line ?? "";
    return wanted === startedBy ? "" : wanted;
  } catch (error) {
    if (error instanceof NothingToServe) return "";
    throw error;
  }
}

function isWithin(place: string, folder: string): boolean {
  return `${place}${sep}`.startsWith(`${folder}${sep}`);
}
