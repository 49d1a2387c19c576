/*
 * Draws two cards side by side for a stream. The camera buttons send the bot a sentence through
 * sendButton, while the overlay buttons call functions of the page directly. Nothing is read from
 * the bot, so its page is the same whichever bot gets it.
 */
import { escapeHtml } from "#common/text/escape-html.ts";
import { obsAddress } from "../../vertical/stream-cues.ts";
import { card, sendButton } from "./html.ts";

const tiers = [
  [1, "⭐ Tier 1 ($1-$9 Stars)", 5],
  [2, "💎 Tier 2 ($10-$49 Gems)", 25],
  [3, "⚡ Tier 3 ($50-$99 Heavy Hitter)", 75],
  [4, "🐋 Tier 4 ($100+ Whale Takeover)", 150],
] as const;

/** Cameras and overlay of a stream on which packs are opened. */
export function streamDirector(): string {
  // The pill takes its address from stream-cues.ts and so follows a change there; the rest of the
  // card is fixed text.
  const cameras = card({
    badge: "🎥 OBS WEBSOCKET SCENE & VOICE-CUE DIRECTOR",
    pill: `${obsAddress} • Auto-Voice Cues ON`,
    content: `<p class="hint">Say "Time to open a pack" for the overhead camera, and "Let's get a replay of that" for the last 60 seconds.</p>
  <div class="form-row">
    ${sendButton("📷 Overhead Pack-Rip Cam", "Switch OBS to Overhead Pack-Rip Cam and enable Live Card Price Scanner", "btn-primary")}
    ${sendButton("⏪ 60s Instant Replay", "Trigger OBS SaveReplayBuffer and switch to 60s Instant Replay scene")}
    ${sendButton("🎙️ Main Host Face Cam", "Switch OBS back to Main Host Face Cam")}
    <button type="button" class="btn" onclick="openObsOverlayWindow()">📺 Open Transparent 1080p OBS Overlay</button>
  </div>`,
  });
  const graphics = card({
    badge: "🎆 4-TIER FALLING GRAPHICS & SUDDEN-DEATH AUCTION",
    pill: "daravor_obs_overlay",
    content: `<div class="form-row">
    <label class="label">Card<input id="pulledCard" class="input" value="Charizard, Base Set #4"></label>
    <label class="label">Price (US$)<input id="pulledPrice" class="input" inputmode="decimal" value="895.00"></label>
    <button type="button" class="btn btn-primary" onclick="pushCardPullToOverlay()">🔥 Push Monster Pull</button>
  </div>
  <div class="form-row">${tiers.map(([tier, label, amount]) =>
    `<button type="button" class="btn" onclick="triggerOverlayTier(${tier}, '@demo_buyer', ${amount})">${escapeHtml(label)}</button>`).join("")}</div>`,
  });
  return `<div class="grid-2">${cameras}${graphics}</div>`;
}
