/*
 * Runs cloudflared for one target at a time and picks the public address out of what it prints.
 * `start` keeps the tunnel while the target is the same, otherwise it ends the old one before
 * opening the next. `#tunnel` holds the current one, and comparing against it tells an exit that
 * `stop` asked for from one that came by itself.
 */
import { tmpdir } from "node:os";
import { setTimeout as pause } from "node:timers/promises";
import { findProgram } from "../programs/find-program.ts";
import type { ProcessGroup } from "../programs/process-group.ts";
import type { RunningPrograms } from "../programs/running-programs.ts";

/** An agent's step ends after 30 seconds, and the answer has to come before. */
const longestStartMs = 25_000;
const usualPaths = ["/opt/homebrew/bin/cloudflared", "/usr/local/bin/cloudflared", "C:\\Program Files (x86)\\cloudflared\\cloudflared.exe"];
const publicAddress = /https:\/\/(?!api\.)[\w-]+\.trycloudflare\.com/;

interface Tunnel {
  target: string;
  url: Promise<string>;
  group: ProcessGroup;
}

interface TunnelOptions {
  /** More of what the program is told. */
  argsFor?: (target: string) => string[];
  /** It has ended by itself. */
  onEnd?: () => void;
}

/** Makes one server of this computer public at a time, under another address with each start, as long as the studio runs. */
export class QuickTunnel {
  readonly #programs: RunningPrograms;
  readonly #options: TunnelOptions;
  #tunnel: Tunnel | null = null;

  constructor(programs: RunningPrograms, options: TunnelOptions = {}) {
    this.#programs = programs;
    this.#options = options;
  }

  get isInstalled(): boolean {
    return findProgram(["cloudflared"], usualPaths) !== null;
  }

  /**
   * Calls with the same target share one promise, even while it is pending.
   */
  async start(target: string): Promise<string> {
    if (this.#tunnel?.target !== target) {
      await this.stop();
      this.#tunnel = this.#open(target);
    }
    return this.#tunnel.url;
  }

  async stop(): Promise<void> {
    const tunnel = this.#tunnel;
    // Cleared before the program ends, so that the exit handler sees an expected end and doesn't
    // call `onEnd`.
    this.#tunnel = null;
    await tunnel?.group.end();
  }

  #open(target: string): Tunnel {
    const program = findProgram(["cloudflared"], usualPaths);
    if (!program) throw new Error("The program cloudflared isn't installed any more.");
    const { argsFor = () => [], onEnd } = this.#options;
    let output = "";
    let found = (_url: string) => {};
    const named = new Promise<string>((resolve) => (found = resolve));
    const group = this.#programs.start(program, ["tunnel", "--no-autoupdate", "--url", target, ...argsFor(target)], {
      cwd: tmpdir(),
      onOutput: (_source, text) => {
        // What it says later isn't needed.
        if (output.length < 50_000) output += text;
        // All output so far is searched, because an address may arrive split over two pieces.
        const [url] = publicAddress.exec(output) ?? [];
        if (url) found(url);
      },
    });
    // This rejects even after a success, but the race for `url` is settled by then and ignores it.
    const failed = Promise.race([group.ended, pause(longestStartMs, undefined, { ref: false })]).then(async () => {
      throw new Error(`The tunnel didn't open. ${output.trim().split("\n").at(-1) ?? ""}`.trim());
    });
    const tunnel = { target, group, url: Promise.race([named, failed]) };
    const forget = () => {
      // The late exit of an old tunnel must not erase its successor.
      if (this.#tunnel === tunnel) this.#tunnel = null;
    };
    void group.ended.then(() => {
      const isExpected = this.#tunnel !== tunnel;
      forget();
      if (!isExpected) onEnd?.();
    });
    // Without forgetting it, the next `start` for this target would get the same rejection again.
    tunnel.url.catch(() => {
      forget();
      void group.end();
    });
    return tunnel;
  }
}
