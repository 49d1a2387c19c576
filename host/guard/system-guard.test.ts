import { execFileSync } from "node:child_process";
import { copyFileSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import type { CircuitBreakerState, HeartbeatSample } from "#common/operations/local-model-operations.ts";
import type { SystemGuardDetail } from "#common/operations/system-guard-operations.ts";
import { openDatabase } from "../data/database.ts";
import { isRunning, nameOfRun } from "../data/folder-lock.ts";
import { SystemHeartbeat } from "../local-models/system-heartbeat.ts";
import type { PageWindow } from "../operations/operation-family.ts";
import { RunningPrograms } from "../programs/running-programs.ts";
import { switchBreaker } from "./circuit-breaker.ts";
import { readLsof, readNetstat } from "./find-exposed.ts";
import { readPsLines, readWindowsLines } from "./list-processes.ts";
import { ProcessWatch } from "./process-watch.ts";
import { SystemGuard } from "./system-guard.ts";

const folder = mkdtempSync(join(tmpdir(), "guard-"));
const program = join(folder, "helper");
const started: number[] = [];

/** As something else on the machine would: no child of this process. */
function startHelper(address: string): number {
  const file = join(folder, `pid-${address}`);
  const script = `require("fs").writeFileSync(${JSON.stringify(file)}, String(process.pid)); require("net").createServer().listen(0, "${address}"); setTimeout(() => process.exit(), 60000)`;
  execFileSync("sh", ["-c", '"$0" -e "$1" >/dev/null 2>&1 &', program, script]);
  return Number(execFileSync("sh", ["-c", `until [ -s "$0" ]; do sleep 0.05; done; cat "$0"`, file], { encoding: "utf8" }));
}

beforeAll(() => copyFileSync(process.execPath, program));
afterAll(() => {
  for (const pid of started) {
    try {
      process.kill(pid, "SIGKILL");
    } catch {
      // It was ended.
    }
  }
  rmSync(folder, { recursive: true });
});

it.runIf(process.platform === "linux")("flags what runs from a temporary folder and is open to others, and ends only that", async () => {
  execFileSync("chmod", ["+x", program]);
  const [open, closed] = [startHelper("0.0.0.0"), startHelper("127.0.0.1")];
  started.push(open, closed);
  const { database } = openDatabase(":memory:");
  const guard = new SystemGuard({ database, heartbeat: new SystemHeartbeat(), programs: new RunningPrograms(join(folder, "programs")) });
  let detail: SystemGuardDetail | undefined;
  const window = { sendEvent: (_name: string, sent: SystemGuardDetail) => (detail = sent) } as Partial<PageWindow> as PageWindow;
  await vi.waitFor(async () => {
    await guard.join(window);
    guard.leave(window);
    expect(detail?.securityVisibility.anomalies.map(({ pid }) => pid)).toContain(open);
  }, 8000);
  const found = detail?.flaggedProcesses.filter(({ exePath }) => exePath === program);
  expect(found).toEqual([expect.objectContaining({ pid: open, severity: "high", detail: program })]);

  expect(await guard.hash(program)).toEqual({ ok: true, sha256: execFileSync("sha256sum", [program], { encoding: "utf8" }).slice(0, 64) });
  expect(await guard.hash("/etc/passwd")).toMatchObject({ ok: false });
  expect(await guard.kill(closed, true)).toMatchObject({ ok: false });
  const runs = [open, closed].map(nameOfRun);
  expect(await guard.kill(open, false)).toEqual({ ok: true });
  expect(runs.map(isRunning)).toEqual([false, true]);
  guard.recordTestRun("qa_1", "pre");
  expect(database.all("SELECT text FROM guard_trail ORDER BY id").map(({ text }) => text)).toEqual(expect.arrayContaining([
    expect.stringContaining("Flagged: helper"), `The owner ended helper (process ${open}).`, "Before the test run qa_1: not measured.",
  ]));
  database.close();
});

it("goes by what it has measured when it looks again at once", async () => {
  const watch = new ProcessWatch();
  const beBusy = (forMs: number) => {
    for (const end = Date.now() + forMs; Date.now() < end; );
  };
  const ownShare = () => watch.busiest.find(({ pid }) => pid === process.pid)?.cpuPct;
  await watch.look();
  beBusy(700);
  await watch.look();
  const measured = ownShare();
  await watch.look();
  expect(ownShare()).toBe(measured);
});

it("slows things down after several busy samples in a row, and lets go as late", () => {
  const [calm, busy, hot] = [{ cpuPct: 20 }, { cpuPct: 99 }, { cpuPct: 20, gpuTempC: 90 }];
  const samples: HeartbeatSample[] = [];
  let breaker: CircuitBreakerState = { throttled: false };
  const states = [busy, busy, calm, busy, busy, hot, calm, busy, calm, calm, calm].map((sample, at) => {
    samples.push(sample);
    breaker = switchBreaker(breaker, samples, at);
    return breaker.throttled;
  });
  expect(states).toEqual([false, false, false, false, false, true, true, true, true, true, false]);
});

it("reads the lists of other systems", () => {
  expect(readPsLines("    1     0  9216 1-02:03:04 /sbin/launchd\n  812     1 20480   3:04.56 /Applications/My App.app/My App\n")).toEqual([
    { pid: 1, parent: 0, name: "launchd", path: "/sbin/launchd", busyMs: 93_784_000, memoryMb: 9 }, { pid: 812, parent: 1, name: "My App", path: "/Applications/My App.app/My App", busyMs: 184_560, memoryMb: 20 },
  ]);
  expect(readWindowsLines("0 0 8192 99999999999 System Idle Process\r\n4 0 151552 2500000 System\r\n4711 812 52428800 156250000 C:\\Program Files\\Tee\\tee.exe\r\n")).toEqual([
    { pid: 4, parent: 0, name: "System", path: "", busyMs: 250, memoryMb: 0 }, { pid: 4711, parent: 812, name: "tee.exe", path: "C:\\Program Files\\Tee\\tee.exe", busyMs: 15_625, memoryMb: 50 },
  ]);
  expect(readNetstat("  TCP    0.0.0.0:445      0.0.0.0:0      ABHÖREN      4\r\n  TCP    127.0.0.1:8080   0.0.0.0:0      ABHÖREN      812\r\n  TCP    [::]:9000        [::]:0         LISTENING    99\r\n  TCP    10.0.0.5:5000    1.2.3.4:443    ESTABLISHED  7\r\n")).toEqual(new Set([4, 99]));
  expect(readLsof("p812\nn127.0.0.1:8080\np99\nn[::1]:1\nn*:9000\n")).toEqual(new Set([99]));
});
