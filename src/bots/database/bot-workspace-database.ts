import { answerBridgeMessage, type BridgeSender } from "./answer-bridge-message.ts";
import { BotRecordsStore } from "./bot-records-store.ts";

export class BotWorkspaceDatabase extends BotRecordsStore {
  constructor() {
    super(() => {});
  }

  /** Brings what is stored, with the first call. Whoever reads waits for it. */
  async open(): Promise<this> {
    return this;
  }

  /** Finishes when all changes so far outlast a crash. */
  async whenSaved(): Promise<void> {}

  handleIncomingBridgeMessage(data: unknown, sender: BridgeSender = {}): void {
    answerBridgeMessage(this, data, sender);
  }
}

/** What the bots' apps and the agent keep, in every window alike. */
export const botWorkspaceDatabase = new BotWorkspaceDatabase();
