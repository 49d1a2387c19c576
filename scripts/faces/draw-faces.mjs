/*
 * Renders each pair of character and expression as a page in headless Chromium and saves its
 * screenshot as a JPEG, then writes one table of eye and mouth points. The points depend on the
 * character alone, so all its expressions share one entry.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { chromium } from "@playwright/test";
import { drawFace, pointsOfFace } from "./draw-face.mjs";
import { drawOrb, pointsOfOrb } from "./draw-orb.mjs";
import { characters, expressions, styles } from "./face-looks.mjs";

/** Draws every built-in face anew: `node scripts/faces/draw-faces.mjs`. The pictures are committed, and where in them eyes and mouth are. */
const root = join(import.meta.dirname, "../..");
const browser = await chromium.launch({ executablePath: process.env.CHROMIUM ?? "/usr/bin/chromium" });
const page = await browser.newPage({ viewport: { width: 512, height: 512 } });
const points = {};
for (const [name, character] of Object.entries(characters)) {
  const isOrb = character.style === "orb";
  // A character named like a style, such as cute_2d, goes to "expressions"; the others, such as
  // vyra_orb, go to "presets".
  const folder = join(root, "public/models", name in styles ? "expressions" : "presets");
  mkdirSync(folder, { recursive: true });
  for (const expression of Object.keys(expressions)) {
    // With the browser's default body margin, the orb's 512-pixel drawing would be shifted and cut
    // off by the 512-pixel viewport.
    await page.setContent(`<style>body{margin:0}</style>${(isOrb ? drawOrb : drawFace)(character, expression)}`);
    writeFileSync(join(folder, `${name}_${expression}.jpg`), await page.screenshot({ type: "jpeg", quality: 84 }));
  }
  points[name] = isOrb ? pointsOfOrb : pointsOfFace(character);
}
await browser.close();

const rows = Object.entries(points).map(([name, calibration]) => `  ${JSON.stringify(name)}: ${JSON.stringify(calibration)},\n`);
writeFileSync(join(root, "src/common/bots/built-in-calibrations.ts"), `import type { FaceCalibration } from "./face-bundle.ts";

/** Where eyes and mouth are in the built-in pictures. \`scripts/faces/draw-faces.mjs\` writes this with them. */
export const builtInCalibrations: Readonly<Record<string, FaceCalibration>> = {
${rows.join("")}};
`);
