import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { pipeline } from "node:stream/promises";
import { setTimeout as pause } from "node:timers/promises";
import type { Database } from "node-sqlite3-wasm";
import type { HeartbeatSample } from "#common/operations/local-model-operations.ts";
import type { Outcome } from "#common/operations/operation-types.ts";
import type { SystemGuardDetail } from "#common/operations/system-guard-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { isRunning } from "../data/folder-lock.ts";
import type { SystemHeartbeat } from "../local-models/system-heartbeat.ts";
import type { PageWindow } from "../operations/operation-family.ts";
import type { RunningPrograms } from "../programs/running-programs.ts";
import { ProcessWatch } from "./process-watch.ts";

const lookEveryMs = 15_000;
/** How busy a process is, only a second look can tell. */
const secondLookMs = 1000;
/** How long a process may take to end by itself. */
const processEndPatienceMs = 3000;
const mostInTrail = 200;

interface GuardOptions {
  database: Database;
  heartbeat: SystemHeartbeat;
  programs: RunningPrograms;
}

/** Watches the owner's machine while a window shows it. */
export class SystemGuard {
  readonly #database: Database;
  readonly #heartbeat: SystemHeartbeat;
  readonly #programs: RunningPrograms;
  readonly #windows = new Set<PageWindow>();
  #watch = new ProcessWatch();
  #lookedAt = 0;
  #stopFollowing = () => {};

  constructor({ database, heartbeat, programs }: GuardOptions) {
    this.#database = database;
    this.#heartbeat = heartbeat;
    this.#programs = programs;
  }

  async join(window: PageWindow): Promise<void> {
    const isFirst = this.#windows.size === 0;
    this.#windows.add(window);
    if (!isFirst) return this.#tell([window]);
    this.#stopFollowing = this.#heartbeat.onBeat(() => void this.#follow());
    // What it saw before the break says nothing about now.
    this.#watch = new ProcessWatch();
    await this.#look();
    await pause(secondLookMs);
    if (this.#windows.size > 0) await this.#look();
  }

  leave(window: PageWindow): void {
    this.#windows.delete(window);
    if (this.#windows.size === 0) this.#stopFollowing();
  }

  async #follow(): Promise<void> {
    // The beat comes a little early at times.
    if (Date.now() - this.#lookedAt > lookEveryMs - 1000) await this.#look();
    else this.#tell();
  }

  async #look(): Promise<void> {
    this.#lookedAt = Date.now();
    for (const { title, pid } of await this.#watch.look()) this.#note(`Flagged: ${title} (process ${pid}).`);
    this.#tell();
  }

  #tell(windows: Iterable<PageWindow> = this.#windows): void {
    const detail = this.#detail();
    for (const window of windows) window.sendEvent("onSystemGuardDetail", detail);
  }

  #detail(): SystemGuardDetail {
    const { history, circuitBreaker } = this.#heartbeat;
    const { flagged, busiest } = this.#watch;
    return {
      heartbeat: { sample: history.at(-1) ?? {}, circuitBreaker },
      history,
      securityVisibility: { anomalies: flagged.filter(({ severity }) => severity === "high") },
      flaggedProcesses: flagged,
      busiest,
      auditTrail: this.#database.all("SELECT at, text FROM guard_trail ORDER BY id DESC").map(({ at, text }) => ({ at: Number(at), text: String(text) })),
      blindSpot: this.#watch.canSee ? "" : "The guard sees how busy the computer is, but not its programs.",
    };
  }

  #note(text: string): void {
    this.#database.run("INSERT INTO guard_trail (at, text) VALUES (?, ?)", [Date.now(), text]);
    this.#database.run("DELETE FROM guard_trail WHERE id <= (SELECT MAX(id) FROM guard_trail) - ?", [mostInTrail]);
  }

  async hash(exePath: string): Promise<Outcome<{ sha256: string }>> {
    if (!this.#watch.flagged.some((flagged) => flagged.exePath === exePath)) return { ok: false, error: "No flagged process runs this program any more." };
    const hash = createHash("sha256");
    try {
      await pipeline(createReadStream(exePath), hash);
      return { ok: true, sha256: hash.digest("hex") };
    } catch (error) {
      const isGone = (error as NodeJS.ErrnoException).code === "ENOENT";
      return { ok: false, error: isGone ? "The program's file is gone, while the process still runs." : reasonOf(error) };
    }
  }

  async kill(pid: number, force: boolean): Promise<Outcome> {
    const flagged = this.#watch.flagged.find((found) => found.pid === pid);
    if (!flagged || !isRunning(flagged.id)) return { ok: false, error: "This process has ended already." };
    const name = `${flagged.processName} (process ${pid})`;
    try {
      process.kill(pid, force ? "SIGKILL" : "SIGTERM");
      const deadline = performance.now() + processEndPatienceMs;
      while (isRunning(flagged.id)) {
        if (performance.now() > deadline) process.kill(pid, "SIGKILL");
        await pause(50);
        if (performance.now() > deadline + processEndPatienceMs) return { ok: false, error: `${name} doesn't end. The system may be busy with it.` };
      }
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException;
      if (code === "EPERM") return { ok: false, error: `${name} belongs to another user of this computer.` };
      if (code !== "ESRCH") return { ok: false, error: reasonOf(error) };
    }
    this.#note(`The owner ended ${name}.`);
    await this.#look();
    return { ok: true };
  }

  async reapOrphans(): Promise<number> {
    const count = await this.#programs.takeLeftovers();
    if (count > 0) this.#note(`Ended what the studio had left running: ${count}.`);
    this.#tell();
    return count;
  }

  recordTestRun(runId: string, phase: "pre" | "post"): void {
    this.#note(`${phase === "pre" ? "Before" : "After"} the test run ${runId}: ${describeSample(this.#heartbeat.history.at(-1))}`);
    this.#tell();
  }
}

function describeSample({ cpuPct, ramUsedMb, ramTotalMb, gpuTempC }: HeartbeatSample = {}): string {
  const figures = [
    cpuPct !== undefined && `processor ${cpuPct} %`,
    ramUsedMb !== undefined && ramTotalMb !== undefined && `memory ${ramUsedMb} of ${ramTotalMb} MB`,
    gpuTempC !== undefined && `graphics ${gpuTempC} °C`,
  ].filter(Boolean);
  return figures.length > 0 ? `${figures.join(", ")}.` : "not measured.";
}
