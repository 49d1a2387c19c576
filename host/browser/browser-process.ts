import { spawn, type ChildProcess } from "node:child_process";
import type { Readable, Writable } from "node:stream";
import { DevToolsPipe } from "./devtools-pipe.ts";
import type { DevToolsSession } from "./page-session.ts";

const quietFlags = [
  "--no-startup-window", "--no-first-run", "--no-default-browser-check", "--disable-background-networking",
  "--disable-component-update", "--disable-sync", "--disable-renderer-backgrounding", "--disable-backgrounding-occluded-windows", "--disable-background-timer-throttling", "--disable-quic", "--password-store=basic",
  "--use-mock-keychain", "--disable-features=BackForwardCache,Translate,MediaRouter",
  // Else a click on a page that isn't drawn yet is lost, and reported as done.
  "--allow-pre-commit-input",
];

export interface BrowserOptions {
  executable: string;
  profileFolder: string;
  /** In windows that the owner sees. */
  isHeaded?: boolean;
  /** More switches for this browser, such as host rules of a test. */
  extraFlags?: readonly string[];
}

/** One browser with one profile folder, driven over a pipe: it ends when the host ends. */
export class BrowserProcess {
  readonly pipe: DevToolsPipe;
  readonly browser: DevToolsSession;
  /** Settles when the process has ended, however that came; the exit code is null when it was killed or never began. */
  readonly ended: Promise<number | null>;
  readonly #process: ChildProcess;

  constructor(options: BrowserOptions) {
    // Chromium refuses its sandbox to root.
    const rootFlags = process.getuid?.() === 0 ? ["--no-sandbox"] : [];
    const screenFlags = options.isHeaded ? [] : ["--headless=new", "--screen-info={2560x1440}"];
    this.#process = spawn(
      options.executable,
      [
        "--remote-debugging-pipe", `--user-data-dir=${options.profileFolder}`,
        ...screenFlags, ...quietFlags, ...rootFlags, ...(options.extraFlags ?? []),
      ],
      // A terminal that is closed or gets Ctrl+C ends all of its processes at once: a browser among them loses fresh sign-ins.
      { stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"], detached: true },
    );
    this.ended = new Promise((resolve) => {
      this.#process.once("exit", (exitCode) => resolve(exitCode));
      this.#process.once("error", () => resolve(null));
    });
    const [, , , writer, reader] = this.#process.stdio;
    this.pipe = new DevToolsPipe(writer as Writable, reader as Readable);
    this.browser = this.pipe.session();
  }

  /** Lets the browser write its cookies and storage to disk before it ends. */
  async close(): Promise<void> {
    const patience = setTimeout(() => this.#process.kill("SIGKILL"), 5000);
    await this.browser.send("Browser.close").catch(() => {});
    await this.ended;
    clearTimeout(patience);
  }
}
