import { spawn } from "node:child_process";
import { once } from "node:events";
import { rmSync } from "node:fs";
import { basename, join, resolve } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { build } from "vite";
import { afterAll, beforeAll } from "vitest";

let bundle = "";

/** Builds files of the host, so that a process of its own can run them. Called where a test file begins. */
export function prepareKilledHost(files: readonly string[]): void {
  beforeAll(async () => {
    bundle = resolve("node_modules/.cache", `host-killed-${process.pid}-${Date.now()}`);
    await build({
      configFile: false,
      logLevel: "error",
      build: { ssr: true, outDir: bundle, target: "node20", rollupOptions: { input: [...files], output: { entryFileNames: "[name].js" }, preserveEntrySignatures: "strict" } },
    });
  });
  afterAll(() => rmSync(bundle, { recursive: true, force: true }));
}

/** From one of the files, by its name without ending. */
export function importOf(names: string, file: string): string {
  return `import { ${names} } from ${JSON.stringify(join(bundle, `${basename(file)}.js`))};\n`;
}

interface Kill {
  afterMs: number;
  /** Whether the time counts from now on. */
  isReady?: () => boolean;
}

/** Runs a script in a host of its own, which dies with every git command that it has started. It prints something when it begins. */
export async function runAndKill(script: string, { afterMs, isReady = () => true }: Kill): Promise<boolean> {
  const host = spawn(process.execPath, ["--input-type=module", "-e", script], { stdio: ["ignore", "pipe", "inherit"], detached: true });
  const ended = once(host, "exit");
  await once(host.stdout, "data");
  while (host.exitCode === null && !isReady()) await pause(1);
  const timer = setTimeout(() => host.exitCode === null && process.kill(-Number(host.pid), "SIGKILL"), afterMs);
  const [, signal] = (await ended) as [number | null, string | null];
  clearTimeout(timer);
  return signal === "SIGKILL";
}
