import { card, sendButton } from "./html.ts";

const photoshopTask = "Run a Photoshop script through run_desktop_app_bridge: make a 7500x4200 px, 300 DPI, CMYK playmat template with 0.25 inch bleed and safe-zone guides";
const artworkTask = "Generate a high-resolution artwork concept for a 25 x 14 inch playmat with an image model";

/** The proof of a playmat: what is cut off, what is surely seen, and where cards lie on it. */
export function playmatPrint(): string {
  return card({
    badge: "🖨️ PLAYMAT PROOF — 25 × 14 IN AT 300 DPI",
    pill: "7,500 × 4,200 px",
    content: `<div class="proof" role="img" aria-label="A playmat with its trim line, its safe zone and its zones for cards">
    <div class="safe-zone"></div>
    <div id="zoneGrid"><span>Play zone</span><span class="artwork">Artwork centre</span><span>Play zone</span></div>
  </div>
  <table class="table">
    <tr><th>With bleed</th><td>25.5 × 14.5 in</td><td>7,650 × 4,350 px</td></tr>
    <tr><th>Trim line</th><td>25 × 14 in</td><td>7,500 × 4,200 px</td></tr>
    <tr><th>Safe zone</th><td>24.5 × 13.5 in</td><td>7,350 × 4,050 px</td></tr>
  </table>
  <div class="form-row">
    ${sendButton("🖌️ Build the Template in Photoshop", photoshopTask, "btn-primary")}
    <button type="button" class="btn" onclick="toggleZoneGrid()">🃏 Toggle TCG Zone Grid</button>
    ${sendButton("🎨 Generate Artwork", artworkTask)}
  </div>`,
  });
}
