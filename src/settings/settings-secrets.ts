import type { Outcome } from "#common/operations/operation-types.ts";
import { createId } from "#common/ids.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import type { Secrets } from "./secret-fields.ts";

/** Holds a new text whenever a window has changed the secrets in the vault. */
const vaultChangeKey = "daravor_settings_secrets_changed_v1";

/**
 * The secrets of the settings. They live in this window's memory and in the host's vault; without
 * a host they end with the window.
 */
export class SettingsSecrets {
  #known: Secrets = {};
  /** Not yet in the vault; "" is to be removed there. */
  #unsaved: Secrets = {};
  #hasArrived = false;
  #trouble = "";
  #vaultTurn: Promise<unknown> = Promise.resolve();

  /** Whether what the vault holds is among the known ones. */
  get hasArrived(): boolean {
    return this.#hasArrived;
  }

  /** Why the vault didn't give them when it was last asked. */
  get trouble(): string {
    return this.#trouble;
  }

  get known(): Secrets {
    return this.#known;
  }

  change(changes: Secrets): void {
    this.#known = { ...this.#known, ...changes };
    this.#unsaved = { ...this.#unsaved, ...changes };
  }

  save(): Promise<Outcome> {
    return this.#inTurn("The vault can't take the keys at the moment. Leave this window open: the studio goes on trying.", async () => {
      const changes = this.#unsaved;
      const bridge = getShellBridge();
      if (!bridge?.vaultSaveSettingsSecrets || Object.keys(changes).length === 0) return;
      await bridge.vaultSaveSettingsSecrets(changes);
      const isLeft = ([place, secret]: [string, string]) => changes[place] !== secret;
      this.#unsaved = Object.fromEntries(Object.entries(this.#unsaved).filter(isLeft));
      this.tellOfVaultChange();
    });
  }

  load(): Promise<Outcome> {
    return this.#inTurn("The keys in the vault could not be read. The studio tries again.", async () => {
      const saved = await getShellBridge()?.vaultLoadSettingsSecrets?.().catch((error: unknown) => {
        this.#trouble = reasonOf(error);
        throw error;
      });
      this.#trouble = "";
      if (saved) this.#known = { ...saved, ...this.#unsaved };
      this.#hasArrived = true;
    });
  }

  /** The host has changed them in the vault by itself. */
  tellOfVaultChange(): void {
    keyValueStore.write(vaultChangeKey, createId("change"));
  }

  /** Tells when another window has changed them. */
  onVaultChange(listener: () => void): () => void {
    return keyValueStore.onChange(vaultChangeKey, listener);
  }

  /** One after the other: the vault may answer a later call first. */
  #inTurn(failure: string, step: () => Promise<void>): Promise<Outcome> {
    const turn = this.#vaultTurn.then(step).then(
      () => ({ ok: true }) as const,
      (error: unknown) => {
        console.error(`[DaraVor Settings] ${failure}`, error);
        return { ok: false, error: failure } as const;
      },
    );
    this.#vaultTurn = turn;
    return turn;
  }
}
