import type { Page } from "@playwright/test";
import tailwindcss from "@tailwindcss/vite";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { build, preview } from "vite";

/** Builds a page that stands in a folder here, as the studio is built, and opens it. Gives back what clears it away. */
export async function openBuiltPage(page: Page, folder: string): Promise<() => Promise<void>> {
  const outDir = mkdtempSync(join(tmpdir(), `${folder}-`));
  const options = { root: join(import.meta.dirname, folder), configFile: false, logLevel: "error", build: { outDir } } as const;
  await build({ ...options, plugins: [tailwindcss()] });
  const server = await preview({ ...options, preview: { port: 0 } });
  await page.goto(server.resolvedUrls?.local[0] ?? "");
  return async () => {
    await server.close();
    rmSync(outDir, { recursive: true });
  };
}
