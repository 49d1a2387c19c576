import { execFile, spawn, type ChildProcess } from "node:child_process";
import { delimiter, isAbsolute } from "node:path";
import { setTimeout as pause } from "node:timers/promises";

/** How long a program may take to end by itself. */
const programEndPatienceMs = 3000;
/** For output that is still on its way when the program has ended. */
const lastWordsMs = 500;

interface GroupOptions {
  /** Instead of a program and its arguments: a line for the system's own shell. */
  isShellCommand?: boolean;
  cwd: string;
  env?: NodeJS.ProcessEnv;
  /** What this one prints, the program reads. */
  reads?: ProcessGroup | undefined;
  /** Another one reads what it prints. */
  isRead?: boolean;
  onOutput(source: "stdout" | "stderr", text: string): void;
}

/** A program with everything that it starts: they end together. */
export class ProcessGroup {
  readonly pid: number | undefined;
  /** Settles when nothing of it runs any more; the exit code is null when it was killed or never began. */
  readonly ended: Promise<number | null>;
  readonly #process: ChildProcess;

  constructor(program: string, args: readonly string[], { isShellCommand = false, cwd, env, reads, isRead = false, onOutput }: GroupOptions) {
    this.#process = spawn(program, args, {
      cwd,
      // Where it prints to no terminal, Python on Windows knows only the letters of the country, and breaks off at any other.
      env: { PYTHONIOENCODING: "utf-8", ...ownersEnvironment(), NO_COLOR: "1", FORCE_COLOR: "0", ...env },
      shell: isShellCommand,
      stdio: [reads ? "pipe" : "ignore", "pipe", "pipe"],
      // Makes it the leader of a process group, which can be ended as a whole.
      detached: process.platform !== "win32",
      windowsHide: true,
    });
    this.pid = this.#process.pid;
    if (!isRead) this.#process.stdout?.setEncoding("utf8").on("data", (text: string) => onOutput("stdout", text));
    if (reads) this.#readFrom(reads.#process);
    this.#process.stderr?.setEncoding("utf8").on("data", (text: string) => onOutput("stderr", text));

    const closed = new Promise<void>((resolve) => this.#process.once("close", () => resolve()));
    const exited = new Promise<number | null>((resolve) => {
      this.#process.once("exit", resolve);
      this.#process.once("error", (error) => {
        onOutput("stderr", error.message);
        resolve(null);
      });
    });
    this.ended = exited.then(async (exitCode) => {
      if (exitCode !== null && this.pid && signalGroup(this.pid, 0)) onOutput("stderr", "\n[What it left running in the background was ended.]\n");
      await this.end();
      await Promise.race([closed, pause(lastWordsMs)]);
      return exitCode;
    });
  }

  #readFrom({ stdout }: ChildProcess): void {
    const { stdin } = this.#process;
    // "head" reads no further than it has to.
    stdin?.on("error", () => {}).on("close", () => stdout?.destroy());
    if (stdin) stdout?.pipe(stdin);
  }

  async end(): Promise<void> {
    if (this.pid === undefined || (process.platform === "win32" && this.#process.exitCode !== null)) return;
    await endGroup(this.pid);
  }
}

/** Ends a program with everything that it has started. */
export async function endGroup(pid: number): Promise<void> {
  if (process.platform === "win32") {
    const ids = ["/pid", String(pid), "/T", "/F"];
    await new Promise<void>((resolve) => execFile("taskkill", ids, { windowsHide: true }, () => resolve()));
    return;
  }
  const deadline = performance.now() + programEndPatienceMs;
  for (let isAlive = signalGroup(pid, "SIGTERM"); isAlive; isAlive = signalGroup(pid, 0)) {
    if (performance.now() > deadline) return void signalGroup(pid, "SIGKILL");
    await pause(20);
  }
}

/** False when nothing of the group is left. */
function signalGroup(pid: number, signal: NodeJS.Signals | 0): boolean {
  try {
    return process.kill(-pid, signal);
  } catch {
    return false;
  }
}

/**
 * What a terminal of the owner's would have. `npm start` puts the studio's own tools on the path, before the project's, and gives on how npm works on the
 * studio itself, such as without the packages' scripts.
 */
function ownersEnvironment(): NodeJS.ProcessEnv {
  const isOfStudio = (name: string) => Boolean(process.env["npm_lifecycle_event"]) && /^(?:npm_|INIT_CWD$)/.test(name);
  const isOfPackage = (folder: string) => isAbsolute(folder) && /[\\/]node_modules[\\/]\.bin$/.test(folder);
  return Object.fromEntries(Object.entries(process.env).filter(([name]) => !isOfStudio(name)).map(([name, value = ""]) => {
    return [name, /^path$/i.test(name) ? value.split(delimiter).filter((folder) => !isOfPackage(folder)).join(delimiter) : value];
  }));
}
