import { fork, type ChildProcess } from "node:child_process";
import { existsSync } from "node:fs";
import { watchForHang } from "./watch-for-hang.ts";

interface Caller<Answer> {
  resolve(answer: Answer): void;
  reject(reason: Error): void;
}

interface ProcessOptions {
  /** The built program; it calls `answerHost`. */
  program: string;
  /** What it is for, as the owner is told when it fails. */
  purpose?: string;
  args?: readonly string[];
  idleMs: number;
  /** Reads all of the model's files, when the program has answered for the first time or failed to. */
  areFilesDamaged?(): Promise<boolean>;
}

/** What `answerHost` and `ModelProcess` send each other. */
export interface ModelRequest<Request> {
  id: number;
  request: Request;
}
export interface ModelAnswer<Answer> {
  id: number;
  answer?: Answer;
  error?: string;
}

/**
 * A program that computes with a model, beside the host, since such work blocks the process it runs in and may end it.
 * It runs from the first request on, until nobody has needed it for a while, and ends with the host, also with a killed one.
 */
export class ModelProcess<Request, Answer> {
  readonly #options: ProcessOptions;
  readonly #callers = new Map<number, Caller<Answer>>();
  #process: ChildProcess | null = null;
  #lastId = 0;
  #idleTimer: NodeJS.Timeout | undefined;
  #endWatch = (): void => {};
  #hasCheckedFiles = false;

  constructor(options: ProcessOptions) {
    this.#options = options;
  }

  /** Null while it doesn't run. */
  get pid(): number | null {
    return this.#process?.pid ?? null;
  }

  /** Rejects with the program's reason, and when it ends or hangs meanwhile: the next request starts it anew. */
  async ask(request: Request): Promise<Answer> {
    clearTimeout(this.#idleTimer);
    const process = (this.#process ??= this.#start());
    const id = ++this.#lastId;
    const answer = new Promise<Answer>((resolve, reject) => {
      this.#callers.set(id, { resolve, reject });
      process.send({ id, request } satisfies ModelRequest<Request>, (error) => error && reject(error));
    });
    this.#watchAnew();
    try {
      const given = await answer;
      void this.#checkFiles();
      return given;
    } catch (error) {
      if (await this.#checkFiles()) throw new Error("The model's files were damaged. The studio downloads them again.", { cause: error });
      throw error;
    } finally {
      this.#callers.delete(id);
      this.#watchAnew();
      if (this.#callers.size === 0) this.#idleTimer = setTimeout(() => this.close(), this.#options.idleMs).unref();
    }
  }

  /** At once, in the middle of its work too. */
  close(): void {
    this.#hasCheckedFiles = true;
    this.#end("has ended");
  }

  #end(reason: string): void {
    clearTimeout(this.#idleTimer);
    this.#process?.kill("SIGKILL");
    this.#forget(this.#process, reason);
  }

  #start(): ChildProcess {
    const { program, args = [], purpose = "speech" } = this.#options;
    if (!existsSync(program)) throw new Error(`The program for ${purpose} isn't built. Build the studio again.`);
    const started = fork(program, args, { execArgv: [], serialization: "advanced", stdio: ["ignore", "ignore", "inherit", "ipc"] });
    started.on("message", ({ id, answer, error }: ModelAnswer<Answer>) => {
      const caller = this.#callers.get(id);
      if (error === undefined) caller?.resolve(answer as Answer);
      else caller?.reject(new Error(error));
    });
    started.once("error", () => this.#forget(started, "has ended"));
    started.once("exit", () => this.#forget(started, "has ended"));
    this.#hasCheckedFiles = false;
    return started;
  }

  /** With each request and each answer the time begins again. */
  #watchAnew(): void {
    this.#endWatch();
    const pid = this.#process?.pid;
    if (pid && this.#callers.size > 0) this.#endWatch = watchForHang(pid, () => this.#end("hung and was ended"));
  }

  /** True when the program worked with damaged ones. */
  async #checkFiles(): Promise<boolean> {
    if (this.#hasCheckedFiles) return false;
    this.#hasCheckedFiles = true;
    const areDamaged = await this.#options.areFilesDamaged?.().catch(() => false) ?? false;
    if (areDamaged) this.close();
    return areDamaged;
  }

  /** Another one may run by now. */
  #forget(process: ChildProcess | null, reason: string): void {
    if (this.#process !== process) return;
    this.#process = null;
    const { purpose = "speech" } = this.#options;
    for (const { reject } of this.#callers.values()) reject(new Error(`The program for ${purpose} ${reason}. The next try starts it again.`));
  }
}
