import { gzipSync } from "node:zlib";
import { test } from "../tests/flows/studio.ts";
import { report } from "./figures.ts";

test("script of the first page load", async ({ page, studio }) => {
  const scripts: Promise<Buffer>[] = [];
  page.on("response", (response) => {
    if (response.request().resourceType() === "script") scripts.push(response.body());
  });
  await studio.open(page);
  await page.waitForLoadState("networkidle");
  const sizes = (await Promise.all(scripts)).map((script) => gzipSync(script).length);
  report("Script of the first page load, compressed", sizes.reduce((sum, size) => sum + size, 0) / 1024, "KB", { atMost: 250 });
});
