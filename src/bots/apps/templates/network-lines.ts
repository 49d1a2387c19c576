/*
 * Builds the network page: two cards whose lists leave here empty, followed by the generic app for
 * the same bot, so that its features and notes pad stay within reach.
 */
import { getPhoneBridge } from "#platform/phone/phone-bridge.ts";
import type { AppBot } from "./app-bot.ts";
import { genericApp } from "./generic-app.ts";
import { card } from "./html.ts";

/** This device's connections, the phones that share theirs, and what was measured. */
export function networkLines(bot: AppBot): string {
  // The sharing buttons appear only where a phone bridge exists and has this method; with either
  // missing, the row holds just the button to look again.
  const relay = getPhoneBridge()?.startCellularRelayNode
    ? `<button type="button" class="btn" onclick="shareCellular(true)">Share this phone's connection</button>
    <button type="button" class="btn" onclick="shareCellular(false)">Stop sharing</button>`
    : "";
  const lines = card({
    badge: "📡 CONNECTIONS",
    content: `<ul id="networkLines"></ul>
  <div class="form-row"><button type="button" class="btn btn-primary" onclick="pollNetwork()">Look again</button>${relay}</div>`,
  });
  const measured = card({ badge: "📏 MEASURED", content: '<ul id="networkMeasured"></ul>' });
  return `<div class="grid-2">${lines}${measured}</div>${genericApp(bot)}`;
}
