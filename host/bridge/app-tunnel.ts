import { tmpdir } from "node:os";
import { setTimeout as pause } from "node:timers/promises";
import { checkNavigationBlocklist } from "#common/guards/navigation-blocklist.ts";
import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { isLoopbackHost } from "#common/net/private-address.ts";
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

/** Makes one server of this computer public at a time, as long as the studio runs. */
export class AppTunnel {
  readonly #programs: RunningPrograms;
  #tunnel: Tunnel | null = null;

  constructor(programs: RunningPrograms) {
    this.#programs = programs;
  }

  get isInstalled(): boolean {
    return findProgram(["cloudflared"], usualPaths) !== null;
  }

  async start(address: string): Promise<string> {
    const target = targetOf(address);
    if (this.#tunnel?.target !== target) {
      await this.stop();
      this.#tunnel = this.#open(target);
    }
    return this.#tunnel.url;
  }

  async stop(): Promise<void> {
    const tunnel = this.#tunnel;
    this.#tunnel = null;
    await tunnel?.group.end();
  }

  #open(target: string): Tunnel {
    const program = findProgram(["cloudflared"], usualPaths);
    if (!program) throw new Error("The program cloudflared isn't installed any more.");
    let output = "";
    let found = (_url: string) => {};
    const named = new Promise<string>((resolve) => (found = resolve));
    // A development server answers only to its own name.
    const args = ["tunnel", "--no-autoupdate", "--url", target, "--http-host-header", new URL(target).host];
    const group = this.#programs.start(program, args, {
      cwd: tmpdir(),
      onOutput: (_source, text) => {
        // What it says later isn't needed.
        if (output.length < 50_000) output += text;
        const [url] = publicAddress.exec(output) ?? [];
        if (url) found(url);
      },
    });
    const failed = Promise.race([group.ended, pause(longestStartMs, undefined, { ref: false })]).then(async () => {
      throw new Error(`The tunnel didn't open. ${output.trim().split("\n").at(-1) ?? ""}`.trim());
    });
    const tunnel = { target, group, url: Promise.race([named, failed]) };
    const forget = () => {
      if (this.#tunnel === tunnel) this.#tunnel = null;
    };
    void group.ended.then(forget);
    tunnel.url.catch(() => {
      forget();
      void group.end();
    });
    return tunnel;
  }
}

/** Throws for what must not become public. */
function targetOf(address: string): string {
  const parsed = parseWebAddress(address);
  if (!parsed || !isLoopbackHost(hostOf(parsed))) throw new Error("Only a server of this computer can be made public.");
  if (checkNavigationBlocklist(parsed.href)) throw new Error(`Port ${parsed.port} belongs to the studio or its tools, and stays on this computer.`);
  return parsed.origin;
}
