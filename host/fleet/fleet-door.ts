/*
 * Runs the HTTP door by which the owner's other devices reach this studio, and joins the server,
 * the tunnel, the pairing code and the search for other studios under one state. The owner's wish
 * for an open or closed door is kept in the identity, so that start can restore it. Changes in the
 * server, the tunnel, the pairing and the bridge come together in #tell, which computes the state
 * afresh and hands it to the subscribers. A device gets its token through #pair or letIn, and both
 * enter it as a program of the bridge.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import { appFramePath } from "#common/bots/app-frame.ts";
import { doorPathOf, doorPort, doorTokenHeader, infoPath, meetPath, meetRequestSchema, pairPagePath, pairPath, pairRequestSchema, peerPaths, proofRequestSchema, provePath, type DoorInfo, type DoorKey, type PairAnswer, type PeerPath } from "#common/fleet/door-protocol.ts";
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import type { DoorEndpoints, FleetDoorState } from "#common/operations/fleet-operations.ts";
import { sendAppFrame } from "../bots/app-frame.ts";
import { readBody } from "../bridge/programs/program-request.ts";
import type { Bridge } from "../bridge/bridge.ts";
import { studioBridgePath, studioDoor, studioPlatform } from "../bridge/studio-door.ts";
import { ownAddresses } from "../network/own-addresses.ts";
import type { RunningPrograms } from "../programs/running-programs.ts";
import type { PageSource } from "../server/page-source.ts";
import { DoorServer, sendJson, tell, type DoorRoute, type OpenRoute } from "./door/door-server.ts";
import { DoorTunnel } from "./door/door-tunnel.ts";
import { codeIsOver, Pairing } from "./door/pairing.ts";
import { PeerDesk } from "./door/peer-desk.ts";
import { findStudios } from "./finding/find-studios.ts";
import { NetworkNotices } from "./finding/network-notices.ts";
import { answerProof } from "./finding/shared-token.ts";
import { ownSystem, type FleetIdentity } from "./fleet-identity.ts";

interface FleetDoorOptions {
  page: PageSource;
  bridge: Bridge;
  identity: FleetIdentity;
  version: string;
  /** Tells which of two computers has the newer one, where their versions are called the same. */
  builtAt?: number;
  programs: RunningPrograms;
  /** More that a device can ask. */
  routes?: readonly DoorRoute[];
  /** The same for anybody: each looks itself at who asks. */
  openRoutes?: readonly OpenRoute[];
  /**
   * Left out or undefined, lanAddresses takes its place.
   */
  findAddresses?: (() => readonly string[]) | undefined;
}

/** The door for the owner's other devices: closed until he opens it, with a token for each device that he can take back. */
export class FleetDoor {
  /**
   * Public because two sides meet here: the routes below bring the peers' requests, and the
   * windows' operations sign on to serve and answer them.
   */
  readonly peers = new PeerDesk();
  readonly #options: FleetDoorOptions;
  /**
   * The arrow puts the call off. This field is set up before the constructor has filled #options
   * and #server, and #tell needs both.
   */
  readonly #pairing = new Pairing(() => this.#tell());
  readonly #server: DoorServer;
  readonly #tunnel: DoorTunnel;
  readonly #notices = new NetworkNotices();
  readonly #listeners = new Set<(state: FleetDoorState) => void>();

  constructor(options: FleetDoorOptions) {
    this.#options = options;
    const { bridge, page, routes = [], openRoutes = [], findAddresses = lanAddresses } = options;
    // Handlers in openRoutes get only the request and the response, those in routes also the peer
    // that asks. The peer routes are built from the keys of peerPaths, so a path added there is
    // served without a change here.
    this.#server = new DoorServer({
      findAddresses, page, programs: bridge.programs,
      openRoutes: [
        { methods: ["GET"], path: infoPath, handle: (_request, response) => sendJson(response, this.#info()) },
        { methods: ["POST"], path: pairPath, handle: (request, response) => this.#pair(request, response) },
        { methods: ["POST"], path: meetPath, handle: (request, response) => this.#meet(request, response) },
        { methods: ["POST"], path: provePath, handle: (request, response) => this.#prove(request, response) },
        { methods: ["GET"], path: appFramePath, handle: sendAppFrame },
        ...openRoutes,
      ],
      routes: [
        ...(Object.keys(peerPaths) as PeerPath[]).map((path): DoorRoute => ({
          methods: peerPaths[path], path: doorPathOf(path), handle: (request, response, peer) => this.peers.handle(peer, path, request, response),
        })),
        { methods: ["GET", "POST"], path: studioBridgePath, handle: studioDoor(bridge) },
        ...routes,
      ],
      onChange: () => {
        void this.#publish();
        this.#tell();
      },
    });
    this.#tunnel = new DoorTunnel(options.programs, this.#server, () => this.#tell());
    // Each notice of the bridge, such as a device that was added or removed, reaches the server's
    // hangUp before the listeners hear the new state.
    bridge.subscribe(() => {
      this.#server.hangUp();
      this.#tell();
    });
  }

  /** As the owner has left it. */
  async start(): Promise<void> {
    // Reads the wish without writing it. A door that was closed by the owner stays closed.
    if (this.#options.identity.get().isDoorOpen) await this.#server.open();
  }

  state(): FleetDoorState {
    const { open } = this.#pairing;
    const { url: tunnelUrl, canOpen } = this.#tunnel;
    // The tunnel's address goes before the first one in the network. With neither, the address is
    // empty and the state below shows no pairing, even while a code is open.
    const address = tunnelUrl || (this.#addresses()[0] ?? "");
    // The secret stands behind the "#" of the pairing address, a part that browsers don't send
    // along with a request. The devices are the bridge's programs of the studio platform; its
    // other programs are left out.
    return {
      isOpen: this.#server.isOpen,
      addresses: this.#addresses(),
      problem: this.#server.isOpen ? this.#server.problem : "",
      tunnel: { canOpen, url: tunnelUrl },
      pairing: open && address ? { url: `${address}${pairPagePath}#${open.secret}`, code: this.#pairing.code, expiresAt: open.expiresAt } : null,
      devices: this.#options.bridge.programs.list().filter(({ platform }) => platform === studioPlatform)
        .map(({ id, label, addedAt, lastSeenAt, isConnected }) => ({ id, name: label, addedAt, lastSeenAt, isConnected })),
    };
  }

  endpoints(): DoorEndpoints {
    const addresses = this.#server.addresses;
    const [tailscale, lan] = [addresses.filter(isTailscale), addresses.filter((address) => !isTailscale(address))];
    return { primaryLanIp: lan[0] ?? "127.0.0.1", port: doorPort, tunnelUrl: this.#tunnel.url || null, tailscaleUrls: tailscale.map(urlOf), lanUrls: lan.map(urlOf) };
  }

  async setOpen(isOpen: boolean): Promise<void> {
    // Written before the server acts: if opening fails, the wish stands and the next start tries
    // again.
    this.#options.identity.change({ isDoorOpen: isOpen });
    if (isOpen) await this.#server.open();
    else {
      this.#pairing.stop();
      await Promise.all([this.#tunnel.close(), this.#server.close()]);
      // Has to follow the close, because #publish reads the server's addresses at the moment of
      // the call.
      void this.#publish();
    }
    this.#tell();
  }

  /** Opens the door if need be. */
  async setTunnel(isOpen: boolean): Promise<void> {
    // Closes the tunnel alone; the door stays open in the network.
    if (!isOpen) return this.#tunnel.close();
    // Goes through setOpen, so the wish is kept as well and the door opens again with the next
    // start.
    if (!this.#server.isOpen) await this.setOpen(true);
    await this.#tunnel.open();
  }

  async startPairing(): Promise<void> {
    if (!this.#server.isOpen) await this.setOpen(true);
    // A code is of no use without an address to show beside it, so this ends with the server's own
    // account of the problem. The check comes after the opening, which may bring the addresses.
    if (this.#server.addresses.length === 0 && !this.#tunnel.url) throw new Error(this.#server.problem);
    this.#pairing.start();
    this.#tell();
  }

  stopPairing(): void {
    this.#pairing.stop();
    this.#tell();
  }

  /**
   * Lets a device in without a code and gives back all it needs to come. The address is looked up
   * first, so that no device is entered whose key would lead nowhere. The tunnel's address isn't
   * considered here.
   */
  letIn(name: string): { id: string; key: DoorKey } | null {
    const [endpoint] = this.#addresses();
    if (!endpoint) return null;
    const { deviceId, deviceName, os } = this.#info();
    const { program: { id }, token } = this.#options.bridge.addProgram(studioPlatform, name);
    return { id, key: { endpoint, token, deviceId, deviceName, os } };
  }

  /** This installation first. */
  async findDevices(): Promise<FleetDevice[]> {
    const { identity } = this.#options;
    const { deviceId: id, deviceName: name, os, version: appVersion, buildTimestamp } = this.#info();
    const { primaryLanIp: ip } = this.endpoints();
    const own: FleetDevice = { id, name, os, appVersion, buildTimestamp, ip, endpoint: urlOf(ip), isThisDevice: true, status: "online" };
    // The network notices are lent to the search, which listens through them for other studios
    // while the kept peers are looked up.
    const { peers, strangers } = await findStudios({ ownId: id, peers: await identity.listPeers(), listen: (onDoor) => this.#notices.listen(onDoor) });
    // Keeps the addresses and names just found, so that a later call to a peer goes to where it is
    // now.
    identity.updatePeers(peers);
    return [own, ...peers, ...strangers];
  }

  /** Gives back what ends it. */
  subscribe(listener: (state: FleetDoorState) => void): () => void {
    // A Set holds a function once: subscribed twice, it is told once, and the first ending takes
    // it off.
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  /**
   * Unlike setOpen(false) this leaves the kept wish alone, so an open door opens again with the
   * next start. The listeners go before the tunnel and the server close, and hear nothing of that.
   */
  async close(): Promise<void> {
    this.#pairing.stop();
    this.#listeners.clear();
    await Promise.all([this.#tunnel.close(), this.#server.close()]);
    await this.#publish();
  }

  /**
   * A body that doesn't fit gets 400, a secret that redeem refuses gets 403. The bridge's programs
   * are touched only after both checks.
   */
  async #pair(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const asked = pairRequestSchema.safeParse(await readBody(request));
    if (!asked.success) return tell(response, 400, "This is no request of a studio.");
    const refusal = this.#pairing.redeem(asked.data.secret);
    if (refusal) return tell(response, 403, refusal);
    const { bridge } = this.#options;
    // A device that comes again would stay in by its old key, beside itself in the owner's list.
    const [shownToken] = [request.headers[doorTokenHeader]].flat();
    const knownId = shownToken && bridge.programs.idOf(shownToken);
    // The platform is checked because the token shown may belong to a program of another kind,
    // which must not be removed by a pairing.
    if (knownId && bridge.programs.find(knownId)?.platform === studioPlatform) await bridge.removeProgram(knownId);
    const { formerId } = asked.data;
    // A device gets its former id back only if nobody holds it. One that showed its old token was
    // removed just above, so its id is free again; one that comes without it while the id is still
    // listed gets a new id.
    const freeId = formerId && !bridge.programs.find(formerId) ? formerId : undefined;
    // A name of blanks alone is trimmed to nothing and becomes "Another device".
    const { program, token } = bridge.addProgram(studioPlatform, asked.data.deviceName.trim() || "Another device", freeId);
    const { lanUrls, tailscaleUrls, tunnelUrl } = this.endpoints();
    const answer: PairAnswer = { deviceId: program.id, deviceName: program.label, token, studio: this.#info(), lanUrls, tailscaleUrls, tunnelUrl };
    sendJson(response, answer);
  }

  async #meet(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { data: asked } = meetRequestSchema.safeParse(await readBody(request));
    if (!asked) return tell(response, 400, "This is no request of a studio.");
    // The Host header carries the address by which the asker came to this door.
    const answer = this.#pairing.meet(asked.publicKey, request.headers.host ?? "");
    if (answer) sendJson(response, answer);
    else tell(response, 403, codeIsOver);
  }

  async #prove(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { data: asked } = proofRequestSchema.safeParse(await readBody(request));
    // A body that doesn't fit and a device that isn't known end in the same 403. Only hashes of
    // studio devices are tried, not those of other programs.
    const proof = asked && answerProof(asked, request.headers.host ?? "", this.#options.bridge.programs.hashesOf(studioPlatform));
    if (proof) sendJson(response, { proof });
    else tell(response, 403, "This studio doesn't know the device.");
  }

  /**
   * Anybody who asks at infoPath gets this, so a field added here is open to the whole network.
   * Without builtAt the timestamp is 0.
   */
  #info(): DoorInfo {
    const { deviceId, deviceName } = this.#options.identity.get();
    const { primaryLanIp: ip } = this.endpoints();
    return { deviceId, deviceName, os: ownSystem, version: this.#options.version, buildTimestamp: this.#options.builtAt ?? 0, ip };
  }

  #publish(): Promise<void> {
    return this.#notices.publish(this.#options.identity.get().deviceId, this.#server.addresses);
  }

  #addresses(): string[] {
    return this.#server.addresses.map(urlOf);
  }

  /**
   * The state is computed once and the same object goes to each listener, so none of them may
   * change it.
   */
  #tell(): void {
    const state = this.state();
    for (const listener of this.#listeners) listener(state);
  }
}

const urlOf = (address: string) => `http://${address}:${doorPort}`;
/** The range that such networks share. */
const isTailscale = (address: string) => /^100\.(?:6[4-9]|[7-9]\d|1[01]\d|12[0-7])\./.test(address);

/** Networks that programs make for themselves lead to no other device. */
function lanAddresses(): string[] {
  // Compares the beginning of the adapter's name, in capitals or not: "docker0", "br-1a2b" and
  // "vEthernet (WSL)" drop out, while "br0" and "vEthernet (External)" stay.
  const isVirtual = (name: string) => /^(?:docker|br-|veth|virbr|vmnet|vEthernet \((?:WSL|Default Switch)|podman|cni)/i.test(name);
  return ownAddresses().filter(({ adapter }) => !isVirtual(adapter)).map(({ address }) => address);
}
