/*
 * Keeps who this installation is and which studios let it in. The record with names and addresses
 * lies in a file, the tokens in the vault, joined by the device's id. Each change of the record
 * runs through #keep, so the file and the copy in memory agree. Methods that touch both places
 * depend on the order of their two steps.
 */
import { randomBytes } from "node:crypto";
import { hostname } from "node:os";
import { join } from "node:path";
import { z } from "zod";
import { createId } from "#common/ids.ts";
import { fleetDeviceSchema, type FleetDevice } from "#common/fleet/fleet-device.ts";
import type { FleetPeer, ShellFleetAccount } from "#common/operations/fleet-operations.ts";
import type { VaultOperations } from "#common/operations/vault-operations.ts";
import { readKeptRecord, writeKeptRecord } from "../data/kept-record.ts";

/**
 * A field with catch falls back alone if it is damaged, and one peer that doesn't fit empties the
 * whole list. Without a proper deviceId or deviceName the record fails, and get makes a new one
 * with another id.
 */
const identitySchema = z.object({
  deviceId: z.string().min(1),
  deviceName: z.string().min(1),
  email: z.string().catch(""),
  isDoorOpen: z.boolean().catch(false),
  /** The studios that let this one in. What they know it by stands in the vault. */
  peers: z.array(fleetDeviceSchema).catch([]),
});
type Identity = z.infer<typeof identitySchema>;
type Secrets = Pick<VaultOperations, "vaultLoadSettingsSecrets" | "vaultSaveSettingsSecrets">;

const systems: Partial<Record<NodeJS.Platform, string>> = { win32: "windows", darwin: "macos" };
/**
 * A system without an entry keeps Node's own name, such as "linux".
 */
export const ownSystem = systems[process.platform] ?? process.platform;
const tokenName = "fleetToken";
const peerTokenName = (deviceId: string) => `fleetPeers.${deviceId}.token`;

/** How this installation is called among the owner's devices, and whether they may come to its door. */
export class FleetIdentity {
  readonly #file: string;
  readonly #secrets: Secrets;
  #known: Identity | null = null;

  constructor(folder: string, secrets: Secrets) {
    this.#file = join(folder, "fleet.json");
    this.#secrets = secrets;
  }

  /** Made with the first use. */
  get(): Identity {
    // Looks in memory, then in the file, and only then makes a record, which #keep writes at once
    // so that the id stays the same from then on.
    this.#known ??= read(this.#file) ?? this.#keep({ deviceId: createId("pc", 8), deviceName: hostname() || "My computer", email: "", isDoorOpen: false, peers: [] });
    return this.#known;
  }

  /**
   * The type leaves out deviceId, since the other devices know this one by it.
   */
  change(change: Partial<Omit<Identity, "deviceId">>): Identity {
    return this.#keep({ ...this.get(), ...change });
  }

  /** The owner's e-mail names him to the gateway, and a token of this host proves that it is his. */
  async signIn(email: string): Promise<void> {
    const { [tokenName]: token } = await this.#secrets.vaultLoadSettingsSecrets();
    // Signing in again with the same address keeps the token. Another address, or none kept,
    // brings a new one of 32 random bytes, 64 characters in hex.
    if (!token || email !== this.get().email) await this.#secrets.vaultSaveSettingsSecrets({ [tokenName]: randomBytes(32).toString("hex") });
    this.change({ email });
  }

  async signOut(): Promise<void> {
    await this.#secrets.vaultSaveSettingsSecrets({ [tokenName]: "" });
    this.change({ email: "" });
  }

  async listPeers(): Promise<FleetPeer[]> {
    const { peers } = this.get();
    // Without peers the vault isn't opened.
    const secrets = peers.length > 0 ? await this.#secrets.vaultLoadSettingsSecrets() : {};
    return peers.map((device) => ({ device, token: secrets[peerTokenName(device.id)] ?? "" }));
  }

  async keepPeer({ device, token }: FleetPeer): Promise<void> {
    // The vault comes first: if saving fails, the list doesn't gain a peer whose token is lost.
    await this.#secrets.vaultSaveSettingsSecrets({ [peerTokenName(device.id)]: token });
    // The list is read again after the wait. A peer that was already there is replaced and moves
    // to the end.
    this.change({ peers: [...this.#peersWithout(device.id), device] });
  }

  /** Where they are now, and what the owner calls them. One that he has removed meanwhile stays away. */
  updatePeers(found: readonly FleetDevice[]): void {
    const { peers } = this.get();
    const updated = peers.map((peer) => found.find(({ id }) => id === peer.id) ?? peer);
    // Writes only for a new endpoint or name; a changed status alone leaves the file untouched.
    // The indexes match because updated was mapped from peers.
    if (updated.some(({ endpoint, name }, index) => endpoint !== peers[index]?.endpoint || name !== peers[index]?.name)) this.change({ peers: updated });
  }

  async forgetPeer(id: string): Promise<void> {
    // The other way round than in keepPeer: the peer is off the list at once, before the wait for
    // the vault.
    this.change({ peers: this.#peersWithout(id) });
    await this.#secrets.vaultSaveSettingsSecrets({ [peerTokenName(id)]: "" });
  }

  #peersWithout(id: string): FleetDevice[] {
    return this.get().peers.filter((device) => device.id !== id);
  }

  async account(): Promise<ShellFleetAccount> {
    const { deviceId, deviceName, email } = this.get();
    // The vault is asked only while somebody is signed in.
    const fleetToken = email ? ((await this.#secrets.vaultLoadSettingsSecrets())[tokenName] ?? "") : "";
    return { deviceId, deviceName, os: ownSystem, signedIn: email !== "", email, fleetToken, name: "", avatarUrl: "" };
  }

  #keep(identity: Identity): Identity {
    // Written before the copy in memory changes, so a write that throws leaves the old identity in
    // force.
    writeKeptRecord(this.#file, identity);
    this.#known = identity;
    return identity;
  }
}

/**
 * A record that can't be parsed gives null, the same as none, and get then starts afresh.
 */
function read(file: string): Identity | null {
  return identitySchema.safeParse(readKeptRecord(file, "What the studio knows of your other devices")).data ?? null;
}
