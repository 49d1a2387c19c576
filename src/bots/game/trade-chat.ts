/*
 * Sends whispers and sale offers into the game's chat through the desktop shell, and notes what
 * was sent in the trade feed. Both methods bring their text into one line first and then share one
 * writer. A line that couldn't be sent leaves no trace in the feed and comes back as a failed
 * result with a message.
 */
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { BotManagerCore } from "../manager/bot-manager-core.ts";
import type { TradeFeedEntry } from "./game-state.ts";

export interface ItemForSale {
  itemName: string;
  statsSummary: string;
  askingPriceGold: string;
}

interface Sent {
  ok: boolean;
  message: string;
}

/**
 * The oldest entries fall off the end, as new ones are put in front.
 */
const longestFeed = 30;

/** Writes into the game's chat, as soon as the game is in front. */
export function createTradeChat(core: BotManagerCore) {
  async function write(line: string, type: TradeFeedEntry["type"], text: string): Promise<Sent> {
    const sent = await getShellBridge()?.gameSendInput?.({ keys: [], whisperText: line });
    if (!sent?.ok) return { ok: false, message: sent?.error ?? "The studio can't write into games on this computer." };
    const timestamp = Date.now();
    core.change(({ tradeActivityFeed }) => ({
      tradeActivityFeed: [{ id: `tr_${timestamp}`, timestamp, text, type }, ...tradeActivityFeed].slice(0, longestFeed),
    }));
    core.emit();
    return { ok: true, message: text };
  }

  return {
    async sendInstantTradeWhisper(seller: string, message: string): Promise<Sent> {
      // The "@" is taken off because the command and the messages put their own form around the
      // name. If nothing is left, "Seller" stands in.
      const name = inOneLine(seller).replace(/^@/, "").trim() || "Seller";
      const words = inOneLine(message);
      const sent = await write(`/w ${name} ${words}`, "snipe", `Sent Instant Whisper to @${name}: "${words}"`);
      return sent.ok ? { ok: true, message: `Whispered @${name}: "${words}"` } : sent;
    },

    broadcastForSaleInTradeChat({ itemName, statsSummary, askingPriceGold }: ItemForSale): Promise<Sent> {
      // Cleaned as a whole, so a line break in any of the three fields is caught.
      const line = inOneLine(`WTS [${itemName}] (${statsSummary}) - Asking ${askingPriceGold} Gold! Whisper me!`);
      return write(line, "sale", `Posted in [Trade] Chat: "${line}"`);
    },
  };
}

/** A line break would send what follows as a command of its own. Few keyboards have a long dash. */
function inOneLine(text: string): string {
  // A run of control characters becomes one space: "hi", a line break and "there" give "hi there".
  return text.replace(/\p{Cc}+/gu, " ").replace(/[–—]/g, "-").trim();
}
