import type { Outcome } from "#common/operations/operation-types.ts";
import { answerBridgeMessage, type BridgeSender } from "./answer-bridge-message.ts";
import { BotDbSaving } from "./bot-db-saving.ts";
import { BotRecordsStore } from "./bot-records-store.ts";
import { CloudBackup } from "./cloud-backup.ts";
import { WanTelemetry } from "./wan-telemetry.ts";

export class BotWorkspaceDatabase extends BotRecordsStore {
  readonly backup: CloudBackup;
  readonly wan: WanTelemetry;
  readonly #saving: BotDbSaving;
  #opening: Promise<void> | undefined;

  constructor() {
    super((changes) => {
      this.#saving.keep(changes);
      this.backup.noteChanges(changes);
    });
    this.#saving = new BotDbSaving(this);
    this.backup = new CloudBackup(this, (changes) => this.#saving.keep(changes));
    this.wan = new WanTelemetry(this);
  }

  /** Brings what is stored, with the first call. Whoever reads waits for it. */
  async open(): Promise<this> {
    await (this.#opening ??= this.#saving.start());
    return this;
  }

  /** Finishes when all changes so far outlast a crash, or says why they don't at the moment. */
  whenSaved(): Promise<Outcome> {
    return this.#saving.whenSaved();
  }

  /** False where a page sends more than any store takes. */
  handleIncomingBridgeMessage(data: unknown, sender: BridgeSender = {}): boolean {
    try {
      answerBridgeMessage(this, data, sender);
      return true;
    } catch (error) {
      console.warn("[DaraVor Bots] what an app wants to keep can't be kept.", error);
      return false;
    }
  }
}

/** What the bots' apps and the agent keep, in every window alike. */
export const botWorkspaceDatabase = new BotWorkspaceDatabase();
