import { execFile } from "node:child_process";
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { pathToFileURL } from "node:url";
import { promisify } from "node:util";
import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { StreamableHTTPClientTransport } from "@modelcontextprotocol/sdk/client/streamableHttp.js";
import { ListRootsRequestSchema } from "@modelcontextprotocol/sdk/types.js";
import type { BridgeMessage } from "#common/operations/bridge-operations.ts";

const run = promisify(execFile);
const author = ["-c", "user.name=Coding program", "-c", "user.email=program@coding.test"];

/** What the program does with one task. */
export interface Turn {
  /** New texts by file name, or what to replace in a file. Wrong ones are as good as right ones. */
  write?: Record<string, string>;
  replace?: { file: string; old: string; new: string }[];
  /**
   * "report": commit, and say that it is done. "silence": say nothing, and ask for nothing more. "crash": the program is gone,
   * with its changes uncommitted.
   */
  ending?: "report" | "silence" | "crash";
  /** Parts of the report, such as the page to test as `url`. It is a "fix_ready" otherwise. */
  report?: Partial<Report>;
}

interface Report {
  type: string;
  title: string;
  content: string;
  inReplyToId: string;
  choices: string[];
  url: string;
  targetRoutes: string[];
  milestoneId: string;
  readOnly: boolean;
}

export interface CodingProgramOptions {
  /** Both as `bridgeAddProgram` gives them. */
  address: string;
  token: string;
  /** A git repository. */
  folder: string;
  /** One for each task. After the last it reports without changing anything. */
  turns?: Turn[];
  /** How long it waits for a task before it asks again. */
  waitSeconds?: number;
}

/** A coding program as the owner has it on his computer, with a script in place of a model. */
export class CodingProgram {
  /** What it got, oldest first. */
  readonly tasks: (BridgeMessage & { isRepeated: boolean })[] = [];
  readonly #options: CodingProgramOptions;
  readonly #turns: Turn[];
  readonly #client = new Client({ name: "coding-program", version: "1.0.0" }, { capabilities: { roots: {} } });
  #isAtWork = false;

  private constructor(options: CodingProgramOptions) {
    this.#options = options;
    this.#turns = [...(options.turns ?? [])];
    this.#client.setRequestHandler(ListRootsRequestSchema, () => ({ roots: [{ uri: pathToFileURL(options.folder).href }] }));
  }

  /** Connects. Rejects when the studio doesn't let it in. */
  static async connect(options: CodingProgramOptions): Promise<CodingProgram> {
    const program = new CodingProgram(options);
    const headers = { authorization: `Bearer ${options.token}` };
    await program.#client.connect(new StreamableHTTPClientTransport(new URL(options.address), { requestInit: { headers } }) as never);
    return program;
  }

  /** Connects and takes one task after the other, as the studio's prompt "work" tells it to. */
  static async start(options: CodingProgramOptions): Promise<CodingProgram> {
    const program = await CodingProgram.connect(options);
    program.work();
    return program;
  }

  work(): void {
    this.#isAtWork = true;
    void this.#loop();
  }

  /** The next task, or null when none came in time. */
  async nextTask(): Promise<BridgeMessage | null> {
    const { waitSeconds = 5 } = this.#options;
    const { task, isRepeated } = await this.#call("next_task", { waitSeconds }) as { task: BridgeMessage | null; isRepeated: boolean };
    if (task) this.tasks.push({ ...task, isRepeated });
    return task;
  }

  /** Sends anything by itself, such as a "browser_task". Answers the message's id. */
  async send(report: Partial<Report> & Pick<Report, "type">): Promise<string> {
    const { id } = await this.#call("send_message", { title: "From the program", content: "", ...report }) as { id: string };
    return id;
  }

  /** What the studio tells of the project in a folder, which needn't be the program's own. */
  async readProject(folder: string): Promise<string> {
    const { content } = await this.#client.callTool({ name: "read_project", arguments: { folder } }) as { content: { text: string }[] };
    return content[0]?.text ?? "";
  }

  /** Hangs up without a word, as a killed program does. */
  async crash(): Promise<void> {
    this.#isAtWork = false;
    await this.#client.close();
  }

  async #loop(): Promise<void> {
    while (this.#isAtWork) {
      try {
        const task = await this.nextTask();
        if (task) await this.#do(task, this.#turns.shift() ?? {});
      } catch {
        // The studio starts anew, and the session goes on.
        await pause(100);
      }
    }
  }

  async #do(task: BridgeMessage, { write = {}, replace = [], ending = "report", report }: Turn): Promise<void> {
    const { folder } = this.#options;
    for (const [file, text] of Object.entries(write)) {
      await mkdir(dirname(join(folder, file)), { recursive: true });
      await writeFile(join(folder, file), text);
    }
    for (const { file, old, new: text } of replace) {
      const before = await readFile(join(folder, file), "utf8");
      if (!before.includes(old)) throw new Error(`${file} doesn't hold "${old}".`);
      await writeFile(join(folder, file), before.replace(old, () => text));
    }
    if (ending === "crash") return this.crash();
    if (ending === "silence") return void (this.#isAtWork = false);
    const changed = [...Object.keys(write), ...replace.map(({ file }) => file)];
    if (changed.length > 0) {
      await run("git", ["add", "--", ...changed], { cwd: folder });
      await run("git", [...author, "commit", "--quiet", "-m", task.title, "--", ...changed], { cwd: folder });
    }
    await this.#report({ type: "fix_ready", title: `Done: ${task.title}`, inReplyToId: task.id, ...report });
  }

  /** Says it until the studio has heard it. */
  async #report(report: Partial<Report> & Pick<Report, "type">): Promise<void> {
    while (this.#isAtWork) {
      const isHeard = await this.send(report).then(() => true, () => false);
      if (isHeard) return;
      await pause(100);
    }
  }

  async #call(name: string, args: Record<string, unknown>): Promise<unknown> {
    const { waitSeconds = 5 } = this.#options;
    const { content, structuredContent, isError } = await this.#client.callTool({ name, arguments: args }, undefined, { timeout: (waitSeconds + 3) * 1000 });
    if (isError) throw new Error(JSON.stringify(content));
    return structuredContent ?? content;
  }
}
