import { toolsOfTrade } from "../../vertical/tools-of-trades.ts";
import type { AppBot } from "./app-bot.ts";
import { freightCalculator } from "./freight-calculator.ts";
import { genericApp } from "./generic-app.ts";
import { networkBotId } from "../workspace-of.ts";
import { networkLines } from "./network-lines.ts";
import { packingTable } from "./packing-table.ts";
import { partsHunter } from "./parts-hunter.ts";
import { playmatBotId, playmatPrint } from "./playmat-print.ts";
import { streamDirector } from "./stream-director.ts";
import { tradeInDesk } from "./trade-in-desk.ts";

/** Bots whose work needs more than a list and a pad, by their id. */
const specialised: Readonly<Record<string, (bot: AppBot) => string>> = {
  "official-tcg-pack-rip-stream-director": streamDirector,
  "official-obs-gesture-director": streamDirector,
  "official-live-shopping-seller": packingTable,
  [playmatBotId]: playmatPrint,
  "official-auto-vin-parts-hunter": partsHunter,
  "official-freight-load-dispatcher": freightCalculator,
  [networkBotId]: networkLines,
};

/** A shorter one is a slip of the model. */
const shortestBody = 20;

export function isOwnBody(html: string): boolean {
  return html.trim().length > shortestBody;
}

/** The page that the bot has written itself, else the one that the studio has for it. */
export function buildSpecializedBodyForBot(bot: AppBot, customBody = ""): string {
  if (!isOwnBody(customBody)) {
    const buysCards = toolsOfTrade(bot.id, "").includes("audit_tcg_barcode_receiving");
    return (specialised[bot.id] ?? genericApp)(bot) + (buysCards ? tradeInDesk() : "");
  }
  return `<section class="card own-page">
  <div id="customBotInjectedBody">${customBody}</div>
</section>`;
}
