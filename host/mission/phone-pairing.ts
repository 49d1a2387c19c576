import { randomBytes } from "node:crypto";
import { parseWebAddress } from "#common/net/address.ts";
import type { MissionRemoteStatus } from "#common/operations/mission-operations.ts";
import type { VaultOperations } from "#common/operations/vault-operations.ts";

type Secrets = Pick<VaultOperations, "vaultLoadSettingsSecrets" | "vaultSaveSettingsSecrets">;

const names = { relay: "missionRelay.address", room: "missionRelay.room", key: "missionRelay.key" };

/** The room in which the owner's phone hears of this studio, at a relay that he names. Its key stands in the vault. */
export class PhonePairing {
  readonly #secrets: Secrets;

  constructor(secrets: Secrets) {
    this.#secrets = secrets;
  }

  async status(): Promise<MissionRemoteStatus> {
    const saved = await this.#secrets.vaultLoadSettingsSecrets();
    const [relay, roomId, key] = [saved[names.relay], saved[names.room], saved[names.key]];
    if (!relay || !roomId || !key) return {};
    return { roomId, pairUrl: `${relay}/pair?room=${roomId}#key=${key}` };
  }

  /** Another relay, or none, ends the pairing that was. Throws for an address on whose way others could listen. */
  async setRelay(address: string): Promise<MissionRemoteStatus> {
    const parsed = parseWebAddress(address);
    if (address.trim() && parsed?.protocol !== "https:") throw new Error("A relay is reached with https only.");
    await this.#secrets.vaultSaveSettingsSecrets({
      [names.relay]: parsed?.origin ?? "",
      [names.room]: parsed ? randomBytes(12).toString("hex") : "",
      [names.key]: parsed ? randomBytes(32).toString("hex") : "",
    });
    return this.status();
  }
}
