import { spawn } from "node:child_process";
import { createServer } from "node:net";
import { resolve } from "node:path";

export interface HostProcess {
  port: number;
  openingAddress: string;
  end(signal: NodeJS.Signals): Promise<void>;
}

interface HostProcessOptions {
  /** The folder of the built program. */
  program?: string;
  home: string;
  port?: number;
  chromiumFlags: string[];
  /** Where other devices reach it. */
  doorAddress?: string;
  /** Where speech models come from. */
  modelRepository?: string;
  /** More that it finds in its surroundings. */
  variables?: Record<string, string>;
}

/** Optimising the database's code takes half of the host's start, and pays only after longer than a flow lasts. */
const lateOptimising = "--wasm-tiering-budget=2000000000";

/** The built program, as `npm start` runs it. */
export async function startHostProcess({ program = "dist", home, port, chromiumFlags, doorAddress = "", modelRepository = "", variables }: HostProcessOptions): Promise<HostProcess> {
  const ownPort = port ?? (await findFreePort());
  const host = spawn(process.execPath, [lateOptimising, resolve(program, "host/main.js"), "--no-open"], {
    env: {
      ...process.env,
      DARAVOR_HOME: home,
      DARAVOR_PORT: String(ownPort),
      DARAVOR_CHROMIUM_FLAGS: chromiumFlags.join("\n"),
      DARAVOR_MODELS: modelRepository,
      ...(doorAddress && { DARAVOR_DOOR_ADDRESSES: doorAddress }),
      ...variables,
    },
    stdio: ["ignore", "pipe", "inherit"],
  });
  const ended = new Promise<void>((done) => host.once("exit", () => done()));
  const openingAddress = await new Promise<string>((resolveAddress, reject) => {
    let output = "";
    host.stdout.on("data", (chunk) => {
      output += String(chunk);
      const address = /http:\S+(?=\n)/.exec(output)?.[0];
      if (address) resolveAddress(address);
    });
    host.once("exit", () => reject(new Error(`The host ended before it printed its address: ${output}`)));
  });
  return {
    port: ownPort,
    openingAddress,
    end: async (signal) => {
      host.kill(signal);
      await ended;
    },
  };
}

/** None that the system gives to outgoing connections: one of those could take it while the host is restarted. */
export async function findFreePort(): Promise<number> {
  for (;;) {
    const port = 20_000 + Math.floor(Math.random() * 12_000);
    const server = createServer();
    const isFree = await new Promise<boolean>((resolveTrial) => {
      server.once("error", () => resolveTrial(false));
      server.listen(port, "127.0.0.1", () => resolveTrial(true));
    });
    if (!isFree) continue;
    await new Promise((done) => server.close(done));
    return port;
  }
}
