import type { BusyProcess, FlaggedProcess } from "#common/operations/system-guard-operations.ts";
import { nameOfRun } from "../data/folder-lock.ts";
import { findReachable, isInTemporaryFolder } from "./find-exposed.ts";
import { listProcesses, type RunningProcess } from "./list-processes.ts";

/** Of one processor, for so long: a program that builds something is done before. */
const [busyPct, busyForMs] = [90, 60_000];
const mostShown = 8;
/** The system counts in hundredths of a second: of less time than this, the figures would be anybody's guess. */
const shortestMs = 500;

interface Watched {
  name: string;
  path: string;
  memoryMb: number;
  busyMs: number;
  /** Of one processor, since the look before. */
  cpuPct: number;
  busySince: number | null;
  isExposed: boolean;
}

/** Compares how the machine's processes stand from one look to the next. */
export class ProcessWatch {
  #lookedAt = 0;
  #watched = new Map<number, Watched>();
  #flagged = new Map<string, FlaggedProcess>();
  busiest: BusyProcess[] = [];

  /** Whether the system tells which programs run. */
  get canSee(): boolean {
    return this.#watched.size > 0;
  }

  get flagged(): FlaggedProcess[] {
    return [...this.#flagged.values()];
  }

  /** Gives what was flagged just now. */
  async look(): Promise<FlaggedProcess[]> {
    const processes = await listProcesses();
    const now = Date.now();
    const elapsed = now - this.#lookedAt;
    // It is below zero after the clock was set back.
    if (elapsed >= 0 && elapsed < shortestMs) return this.#leaveOut(processes, now);
    const own = startedBy(process.pid, processes);
    const exposed = await findReachable(processes.flatMap(({ pid, path }) => (!own.has(pid) && isInTemporaryFolder(path) ? [pid] : [])));
    const watched = new Map(processes.map((running) => [running.pid, this.#compare(running, { now, elapsed, isOwn: own.has(running.pid), isExposed: exposed.has(running.pid) })]));
    this.busiest = [...watched].filter(([, { cpuPct }]) => cpuPct >= 1).sort(([, one], [, other]) => other.cpuPct - one.cpuPct).slice(0, mostShown)
      .map(([pid, { name, cpuPct, memoryMb }]) => ({ pid, name, cpuPct, memoryMb, isOwn: own.has(pid) }));
    this.#lookedAt = now;
    this.#watched = watched;
    return this.#flag(now);
  }

  /** What has ended since goes at once, such as what the owner has just ended. */
  #leaveOut(processes: readonly RunningProcess[], now: number): FlaggedProcess[] {
    const running = new Set(processes.map(({ pid }) => pid));
    this.#watched = new Map([...this.#watched].filter(([pid]) => running.has(pid)));
    this.busiest = this.busiest.filter(({ pid }) => running.has(pid));
    return this.#flag(now);
  }

  #compare({ pid, name, path, memoryMb, busyMs }: RunningProcess, { now, elapsed, isOwn, isExposed }: { now: number; elapsed: number; isOwn: boolean; isExposed: boolean }): Watched {
    const seen = this.#watched.get(pid);
    // A process that has had less time than before is another one under its id.
    const before = seen && seen.name === name && seen.busyMs <= busyMs ? seen : undefined;
    const cpuPct = before ? Math.round((100 * (busyMs - before.busyMs)) / Math.max(1, elapsed)) : 0;
    const isBusy = cpuPct >= busyPct && !isOwn;
    return { name, path, memoryMb, busyMs, cpuPct, busySince: isBusy ? (before?.busySince ?? now - elapsed) : null, isExposed };
  }

  #flag(now: number): FlaggedProcess[] {
    const before = this.#flagged;
    this.#flagged = new Map();
    for (const [pid, { name, path: exePath, cpuPct, busySince, isExposed }] of this.#watched) {
      const isBusy = busySince !== null && now - busySince >= busyForMs;
      if (!isExposed && !isBusy) continue;
      const id = nameOfRun(pid);
      this.#flagged.set(id, {
        id, pid, processName: name, flaggedAt: before.get(id)?.flaggedAt ?? now, ...(exePath && { exePath }),
        ...(isExposed
          ? { severity: "high", title: `${name} runs from a temporary folder, and other computers can reach it`, detail: exePath }
          : { severity: "medium", title: `${name} keeps a processor busy`, detail: `${cpuPct} % of one processor, for ${Math.round((now - (busySince ?? now)) / 60_000)} min` }),
      });
    }
    return this.flagged.filter(({ id }) => !before.has(id));
  }
}

/** The process with all that it has started, and these in turn. */
function startedBy(pid: number, processes: readonly RunningProcess[]): Set<number> {
  const found = new Set([pid]);
  for (let size = 0; size < found.size; ) {
    size = found.size;
    for (const { pid: child, parent } of processes) if (found.has(parent)) found.add(child);
  }
  return found;
}
