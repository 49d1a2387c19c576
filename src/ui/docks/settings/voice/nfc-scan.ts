import { botManager } from "#bots/manager/bot-manager.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { observable, type Observable } from "#platform/state/observable.ts";
import { openBotConversation } from "#turn/sessions/open-bot-conversation.ts";
import { applyPersonality } from "../../../chat/sidebar/choose-bot.ts";

interface TagReader {
  onreading: ((tag: { serialNumber: string }) => void) | null;
  scan(): Promise<void>;
}

const { NDEFReader } = globalThis as { NDEFReader?: new () => TagReader };
/** Only phones have what it takes. */
export const canReadTags = NDEFReader !== undefined;

/** Some tags have no number of their own. */
const unnumberedTag = "04:A1:7C:92";

const status = observable<string>("");
export const nfcStatus: Observable<string> = status;
/** It goes on as long as the page is there, and a second one would trigger each tag twice. */
let isScanning = false;

export async function scanNfcTags(): Promise<void> {
  if (!NDEFReader || isScanning) return;
  isScanning = true;
  try {
    const reader = new NDEFReader();
    reader.onreading = ({ serialNumber }) => void takeTag(serialNumber || unnumberedTag);
    await reader.scan();
    status.update("Web NFC Scanner active! Tap any NFC tag or card to your device.");
  } catch (error) {
    isScanning = false;
    status.update(`Web NFC status: ${reasonOf(error)}`);
  }
}

async function takeTag(uid: string): Promise<void> {
  const { ok, message } = await (await botManager.openGameCompanion()).triggerNfcTag(uid, applyPersonality);
  status.update(message);
  const bot = botManager.getActiveBot();
  if (ok && bot) openBotConversation(bot);
}
