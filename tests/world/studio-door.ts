import { randomInt } from "node:crypto";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { request, type IncomingHttpHeaders } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { doorPort, doorTokenHeader, pairAnswerSchema, pairPath, type PairAnswer } from "#common/fleet/door-protocol.ts";
import { Bridge } from "../../host/bridge/bridge.ts";
import { openDatabase } from "../../host/data/database.ts";
import type { DoorRoute } from "../../host/fleet/door/door-server.ts";
import { FleetDoor } from "../../host/fleet/fleet-door.ts";
import { FleetIdentity } from "../../host/fleet/fleet-identity.ts";
import { RunningPrograms } from "../../host/programs/running-programs.ts";
import { ProjectRegistry } from "../../host/projects/project-registry.ts";
import { builtPage } from "../../host/server/built-page.ts";

export interface AskOptions {
  method?: string;
  headers?: IncomingHttpHeaders;
  body?: string | object;
  /** Of this machine, too: where the device is. */
  from?: string;
  /** Where else it asks. */
  at?: URL;
}

export interface DoorAnswer {
  status: number;
  body: string;
}

/** Of this machine. */
export const anyAddress = (): string => `127.${randomInt(1, 255)}.${randomInt(255)}.${randomInt(1, 255)}`;

/** A studio's door on an address of its own, with nothing else of the studio behind it. */
export class DoorForTests {
  readonly folder = mkdtempSync(join(tmpdir(), "door-"));
  /** Where the computer has an address; tests move it. */
  addresses = [anyAddress()];
  readonly bridge: Bridge;
  readonly identity: FleetIdentity;
  readonly door: FleetDoor;
  readonly #programs = new RunningPrograms(join(this.folder, "running"));
  readonly #closeDatabase: () => void;

  constructor(name: string, routes: readonly DoorRoute[] = []) {
    const { database } = openDatabase(join(this.folder, "studio.db"));
    this.#closeDatabase = () => database.close();
    this.bridge = new Bridge(database, new ProjectRegistry(database, this.folder), { hideSecrets: async (value) => value, findRoutes: async () => [], readWorkbench: () => ({}) });
    const secrets: Record<string, string> = {};
    this.identity = new FleetIdentity(this.folder, { vaultLoadSettingsSecrets: async () => secrets, vaultSaveSettingsSecrets: async (more) => void Object.assign(secrets, more) });
    this.identity.change({ deviceName: name });
    const page = join(this.folder, "page");
    mkdirSync(page);
    writeFileSync(join(page, "index.html"), "<head></head>The studio's page");
    this.door = new FleetDoor({ page: builtPage(page), bridge: this.bridge, programs: this.#programs, identity: this.identity, version: "2.0.0", findAddresses: () => this.addresses, routes });
  }

  get host(): string {
    return `${this.addresses[0]}:${doorPort}`;
  }

  /** Unlike `fetch` it sends any header and any path. */
  ask(path: string, { method, headers, body, from: localAddress, at = new URL(`http://${this.host}`) }: AskOptions = {}): Promise<DoorAnswer> {
    const content = typeof body === "object" ? JSON.stringify(body) : body;
    return new Promise((resolve, reject) => {
      const options = { host: at.hostname, port: at.port, path, method: method ?? (content === undefined ? "GET" : "POST"), headers, localAddress, agent: false };
      const sent = request(options, (response) => {
        text(response).then((read) => resolve({ status: response.statusCode ?? 0, body: read }), reject);
      });
      sent.on("error", reject).end(content);
    });
  }

  /** As a device does whose owner reads the code. */
  async pair(deviceName = "Phone", headers: IncomingHttpHeaders = {}): Promise<PairAnswer> {
    await this.door.startPairing();
    const { body } = await this.ask(pairPath, { headers, body: { secret: this.door.state().pairing?.code, deviceName } });
    return pairAnswerSchema.parse(JSON.parse(body));
  }

  async close(): Promise<void> {
    await this.door.close();
    await this.#programs.close();
    await this.bridge.close();
    this.#closeDatabase();
    rmSync(this.folder, { recursive: true, force: true });
  }
}

export const withToken = (token: string): IncomingHttpHeaders => ({ [doorTokenHeader]: token });
