import { obsAddress } from "../../vertical/stream-cues.ts";
import { card, sendButton } from "./html.ts";

/** What a demo buyer brings, for each tier of falling graphics. */
const tiers = [
  ["⭐ Tier 1 ($1-$9 Stars)", 5],
  ["💎 Tier 2 ($10-$49 Gems)", 25],
  ["⚡ Tier 3 ($50-$99 Heavy Hitter)", 75],
  ["🐋 Tier 4 ($100+ Whale Takeover)", 150],
] as const;

/** The scenes of a live stream, and what lies over it. */
export function streamDirector(): string {
  const scenes = card({
    badge: "🎥 OBS WEBSOCKET SCENE & VOICE-CUE DIRECTOR",
    pill: `${obsAddress} • Auto-Voice Cues ON`,
    content: `<p class="hint">Say “Time to open a pack” for the overhead camera, and “Let's get a replay of that” for the 60-second instant replay.</p>
  <div class="form-row">
    ${sendButton("📷 Overhead Pack-Rip Cam", "Switch OBS to Overhead Pack-Rip Cam and enable Live Card Price Scanner", "btn-primary")}
    ${sendButton("⏪ 60s Instant Replay", "Trigger OBS SaveReplayBuffer and switch to 60s Instant Replay scene")}
    ${sendButton("🎙️ Main Host Face Cam", "Switch OBS back to Main Host Face Cam")}
    <button type="button" class="btn" onclick="openObsOverlayWindow()">📺 Open Transparent 1080p OBS Overlay</button>
  </div>`,
  });
  const tierButtons = tiers.map(([label, amount], place) =>
    `<button type="button" class="btn" onclick="triggerOverlayTier(${place + 1}, 'demo_buyer', ${amount})">${label}</button>`);
  const graphics = card({
    badge: "🎆 4-TIER FALLING GRAPHICS & SUDDEN-DEATH AUCTION",
    pill: "daravor_obs_overlay",
    content: `<div class="form-row">
    <label class="label">Card pull<input id="pullName" class="input" value="Charizard ex (Special Illustration Rare)"></label>
    <label class="label">Price in US dollars<input id="pullPrice" class="input" inputmode="decimal" value="895.00"></label>
    <button type="button" class="btn btn-primary" onclick="pushCardPullToOverlay()">🔥 Push Monster Pull</button>
  </div>
  <div class="form-row">${tierButtons.join("")}</div>
  <output id="streamResult" class="result"></output>`,
  });
  return `<div class="grid-2">${scenes}${graphics}</div>`;
}
