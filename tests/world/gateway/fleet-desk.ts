/**
 * Passes commands between the devices of one owner, who is told apart by the `email` in the body.
 * `answer` first finds or creates the owner's fleet and then acts on the step. A device becomes
 * known by its heartbeat, and the same heartbeat brings it the commands that wait for it. Results
 * come back through `answer` and are kept in `replies` for a test to read.
 */
interface Heartbeat {
  deviceId: string;
  deviceName: string;
  os: string;
  appVersion: string;
  buildTimestamp: number;
  activeBotId?: string;
  activeBotName?: string;
  activeBotIcon?: string;
  tunnelUrl?: string | null;
}

interface Command {
  targetDeviceId: string;
}

export interface FleetRequest {
  email: string;
  fleetToken: string;
}

interface Fleet {
  /** By the token that each device has shown first. */
  devices: Map<string, Heartbeat>;
  waiting: (Command & { id: string })[];
}

const refusal = (status: number, error: string) => ({ status, body: { ok: false, error } });
const answer = (body: object) => ({ status: 200, body: { ok: true, ...body } });

/** Keeps each owner's devices, and what they want of each other. */
export class FleetDesk {
  /** Replies to commands, by their ids. */
  readonly replies = new Map<string, unknown>();
  /** Sessions that it takes. */
  readonly sessions = new Set<string>();
  /** Hands each command out with this many heartbeats. */
  deliveries = 1;
  readonly #fleets = new Map<string, Fleet>();
  /**
   * How many heartbeats have carried each command, by its id.
   */
  readonly #delivered = new Map<string, number>();

  /**
   * The order of the checks decides who gets through: "session-token" needs no session, and a
   * heartbeat comes before the check for known devices because it is what makes a device known. An
   * empty `session` isn't looked up.
   */
  answer(step: string, session: string, token: string, body: unknown): { status: number; body: object } {
    const { email } = body as FleetRequest;
    const fleet = this.#fleets.get(email) ?? { devices: new Map<string, Heartbeat>(), waiting: [] };
    this.#fleets.set(email, fleet);
    if (step === "session-token") {
      // The number of sessions tells the tokens apart as long as none is removed: with two kept,
      // the next one ends in ".2".
      const fleetSessionJwt = `head.${email}.${this.sessions.size}`;
      this.sessions.add(fleetSessionJwt);
      return answer({ fleetSessionJwt });
    }
    if (session && !this.sessions.has(session)) return refusal(401, "The session is over.");
    if (step === "heartbeat") return this.#beat(fleet, token, body as Heartbeat);
    if (!fleet.devices.has(token)) return refusal(403, "This device isn't one of yours.");
    if (step === "join-token") return answer({ joinUrl: `https://join.test/${this.sessions.size}`, token: "join", expiresAt: Date.now() + 900_000 });
    if (step === "command") {
      // The new id comes after the spread, so it wins over an `id` in the body.
      fleet.waiting.push({ ...(body as Command), id: `cmd_${crypto.randomUUID()}` });
      return answer({});
    }
    // Any step not handled above is taken as the result of a command.
    const { commandId, result } = body as { commandId: string; result: unknown };
    this.replies.set(commandId, result);
    return answer({});
  }

  #beat(fleet: Fleet, token: string, own: Heartbeat) {
    fleet.devices.set(token, own);
    const pendingCommands = fleet.waiting.filter(({ targetDeviceId }) => targetDeviceId === own.deviceId);
    for (const { id } of pendingCommands) this.#delivered.set(id, (this.#delivered.get(id) ?? 0) + 1);
    // The list to send is made before this, so the last delivery is still in it. With `deliveries`
    // at 2, a command has count 1 after the first heartbeat and stays; after the second it has 2
    // and goes. Commands for other devices have count 0 and wait on.
    fleet.waiting = fleet.waiting.filter(({ id }) => (this.#delivered.get(id) ?? 0) < this.deliveries);
    // A missing `tunnelUrl` becomes null, because JSON would drop an undefined field.
    const fleetDevices = [...fleet.devices.values()].map(({ deviceId: id, deviceName: name, os, appVersion, buildTimestamp, activeBotId, activeBotName, activeBotIcon, tunnelUrl = null }) =>
      ({ id, name, os, appVersion, buildTimestamp, activeBotId, activeBotName, activeBotIcon, tunnelUrl, endpoint: `cloud://${id}`, ip: "Google Cloud Fleet" }));
    return answer({ fleetDevices, googleAccountDevices: [], pendingCommands });
  }
}
