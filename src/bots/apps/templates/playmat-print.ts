/*
 * Draws the proof of a playmat as one card: a picture with its zones, a table of sizes, and
 * controls for the artwork. Of the bot, only its list of desktop programs matters: the Photoshop
 * button appears if "photoshop" is in it, and a missing list counts as empty.
 */
import type { AppBot } from "./app-bot.ts";
import { card, sendButton } from "./html.ts";

export const playmatBotId = "official-playmat-merch-print";

const photoshopTask = "Run a Photoshop script through run_desktop_app_bridge: make a 7500x4200 px, 300 DPI, CMYK playmat template with 0.25 inch bleed and safe-zone guides";

/** The proof of a playmat: what is cut off, what is surely seen, and where cards lie on it. */
export function playmatPrint({ desktopPrograms = [] }: AppBot): string {
  // The sizes in the table are fixed text, worked out at 300 dots per inch: 25 × 300 = 7,500.
  // Bleed adds 0.25 in on each side, so 25.5 × 300 = 7,650; the safe zone takes as much away, so
  // 24.5 × 300 = 7,350. Whoever changes one has to work out the others again.
  return card({
    badge: "🖨️ PLAYMAT PROOF — 25 × 14 IN AT 300 DPI",
    pill: "7,500 × 4,200 px",
    content: `<div class="proof" role="img" aria-label="A playmat with its trim line, its safe zone and its zones for cards">
    <img id="artwork" alt="" hidden>
    <div class="safe-zone"></div>
    <div id="zoneGrid"><span>Play zone</span><span class="artwork">Artwork centre</span><span>Play zone</span></div>
  </div>
  <table class="table">
    <tr><th>With bleed</th><td>25.5 × 14.5 in</td><td>7,650 × 4,350 px</td></tr>
    <tr><th>Trim line</th><td>25 × 14 in</td><td>7,500 × 4,200 px</td></tr>
    <tr><th>Safe zone</th><td>24.5 × 13.5 in</td><td>7,350 × 4,050 px</td></tr>
  </table>
  <div class="form-row">
    <input class="input" id="artworkIdea" data-kept maxlength="500" placeholder="What the artwork shows" aria-label="What the artwork shows">
    <button type="button" class="btn btn-primary" onclick="drawArtwork()">🎨 Generate Artwork</button>
  </div>
  <p id="artworkNote" role="status"></p>
  <div class="form-row">
    <button type="button" class="btn" onclick="toggleZoneGrid()">🃏 Toggle TCG Zone Grid</button>
    ${desktopPrograms.includes("photoshop") ? sendButton("🖌️ Build the Template in Photoshop", photoshopTask) : ""}
  </div>`,
  });
}
