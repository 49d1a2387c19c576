import { spawn, type ChildProcess } from "node:child_process";
import type { Readable, Writable } from "node:stream";
import { DevToolsPipe } from "./devtools-pipe.ts";
import type { DevToolsSession } from "./page-session.ts";

const quietFlags = [
  "--no-startup-window", "--no-first-run", "--no-default-browser-check", "--disable-background-networking",
  "--disable-component-update", "--disable-sync", "--disable-renderer-backgrounding", "--disable-backgrounding-occluded-windows", "--disable-background-timer-throttling", "--disable-quic", "--password-store=basic",
  "--use-mock-keychain",
  // Else a click on a page that isn't drawn yet is lost, and reported as done.
  "--allow-pre-commit-input",
];

/** Else a page that scrolls in a part of itself has nothing drawn of that but what its window shows. */
const wholePartsFlag = "--enable-prefer-compositing-to-lcd-text";

/** A sandboxed frame that its page has written would send something from a process of its own, before anybody can hold that. */
const unheldFrames = "IsolateSandboxedIframes";
const unwantedFeatures = ["BackForwardCache", "Translate", "MediaRouter", unheldFrames];
/** Pages that each window loads for its address bar. Where nobody sees one, they would take half of the start. */
export const addressBarFeatures = ["WebUIOmniboxPopup", "WebUIOmniboxAimPopup"];

/** A loaded computer needs some seconds for a start. */
const answerLimitMs = 20_000;

export interface BrowserOptions {
  executable: string;
  profileFolder: string;
  /** In windows that the owner sees. */
  isHeaded?: boolean;
  /** More switches for this browser, such as host rules of a test. */
  extraFlags?: readonly string[];
}

export class SilentBrowserError extends Error {}

/** One browser with one profile folder, driven over a pipe: it ends when the host ends. */
export class BrowserProcess {
  readonly pipe: DevToolsPipe;
  readonly browser: DevToolsSession;
  /** Settles when the process has ended, however that came; the exit code is null when it was killed or never began. */
  readonly ended: Promise<number | null>;
  readonly #process: ChildProcess;
  readonly #executable: string;

  constructor(options: BrowserOptions) {
    this.#executable = options.executable;
    // Chromium refuses its sandbox to root.
    const rootFlags = process.getuid?.() === 0 ? ["--no-sandbox"] : [];
    const unwanted = [...unwantedFeatures, ...(options.isHeaded ? [] : addressBarFeatures)];
    // What a page says aloud could pass for the owner's word.
    const screenFlags = options.isHeaded ? [] : ["--headless=new", "--screen-info={2560x1440}", "--mute-audio", wholePartsFlag];
    this.#process = spawn(
      options.executable,
      [
        "--remote-debugging-pipe", `--user-data-dir=${options.profileFolder}`,
        `--disable-features=${unwanted.join()}`, ...screenFlags, ...quietFlags, ...rootFlags, ...(options.extraFlags ?? []),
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

  /** For the first steps with it: ends a browser that runs and doesn't answer, and rejects with a reason for the owner. */
  async expectAnswer<Answer>(answer: Promise<Answer>): Promise<Answer> {
    let limit: NodeJS.Timeout | undefined;
    const silence = new Promise<never>((_resolve, reject) => {
      limit = setTimeout(() => {
        this.#kill();
        reject(new SilentBrowserError(`The browser ${this.#executable} has started, but doesn't answer. Open the page again.`));
      }, answerLimitMs);
    });
    return Promise.race([answer, silence]).finally(() => clearTimeout(limit));
  }

  /** Lets the browser write its cookies and storage to disk before it ends. */
  async close(): Promise<void> {
    const patience = setTimeout(() => this.#kill(), 5000);
    await Promise.race([this.browser.send("Browser.close").catch(() => {}), this.ended]);
    await this.ended;
    clearTimeout(patience);
  }

  /** With all processes of its group: the executable may be a script that started the browser. */
  #kill(): void {
    const { pid } = this.#process;
    try {
      if (pid !== undefined && process.platform !== "win32") process.kill(-pid, "SIGKILL");
      else this.#process.kill("SIGKILL");
    } catch {
      // It has just ended.
    }
  }
}
