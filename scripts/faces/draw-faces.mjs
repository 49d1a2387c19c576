import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { chromium } from "@playwright/test";
import { drawFace } from "./draw-face.mjs";
import { characters, expressions, styles } from "./face-looks.mjs";

/** Draws every built-in face anew: `node scripts/faces/draw-faces.mjs`. The pictures are committed. */
const models = join(import.meta.dirname, "../../public/models");
const browser = await chromium.launch({ executablePath: process.env.CHROMIUM ?? "/usr/bin/chromium" });
const page = await browser.newPage({ viewport: { width: 512, height: 512 } });
for (const [name, character] of Object.entries(characters)) {
  const folder = join(models, name in styles ? "expressions" : "presets");
  mkdirSync(folder, { recursive: true });
  for (const expression of Object.keys(expressions)) {
    await page.setContent(`<style>body{margin:0}</style>${drawFace(character, expression)}`);
    writeFileSync(join(folder, `${name}_${expression}.jpg`), await page.screenshot({ type: "jpeg", quality: 84 }));
  }
}
await browser.close();
