import { test, type Page } from "@playwright/test";
import tailwindcss from "@tailwindcss/vite";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { build, preview } from "vite";
import { report } from "./figures.ts";
import { longReplyInPieces } from "./long-reply.ts";
import { measureWork, sum } from "./page-work.ts";
import type { Drawer } from "./reply-page/reply-page.ts";

test("a reply of 60 KB in 600 pieces, beside what others draw it with", async ({ page }) => {
  test.setTimeout(300_000);
  const outDir = mkdtempSync(join(tmpdir(), "reply-page-"));
  const options = { root: join(import.meta.dirname, "reply-page"), configFile: false, logLevel: "error", build: { outDir } } as const;
  await build({ ...options, plugins: [tailwindcss()] });
  const server = await preview({ ...options, preview: { port: 0 } });
  await page.goto(server.resolvedUrls?.local[0] ?? "");

  const reactMarkdown = await measure(page, "react-markdown");
  const streamdown = await measure(page, "streamdown");
  const ours = await measure(page, "ours");
  report("Drawing a streamed reply, beside half the time of react-markdown", ours, "ms", { atMost: Math.round(reactMarkdown / 2) });
  report("Drawing a streamed reply, beside the time of streamdown", ours, "ms", { atMost: Math.round(streamdown) });

  await server.close();
  rmSync(outDir, { recursive: true });
});

/** The time that the page's thread worked on it, in milliseconds. */
async function measure(page: Page, drawer: Drawer): Promise<number> {
  const draw = () => page.evaluate(([which, pieces]) => window.drawReply(which, pieces), [drawer, longReplyInPieces()] as const);
  return sum(await measureWork(page, draw));
}
