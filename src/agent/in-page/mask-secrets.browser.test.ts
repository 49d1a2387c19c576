import { expect, it } from "vitest";
import { page, preparePage } from "../../../tests/world/plain-browser.ts";
import { callFunction } from "./call-function.ts";

preparePage();

it("of two pictures at once, neither uncovers what the other one hides", async () => {
  await page.setContent('<input name="otp" value="4711"><input name="town" value="Waco"><p>Your key: <code>sk_live_4711</code></p>');
  const counts: unknown[] = [];
  for (const [picture, isMasked] of [["step", true], ["model", true], ["step", false], ["model", false]] as const) {
    await callFunction((script) => page.evaluate(script), "maskSecrets", [picture, isMasked, "sk_live_\\w+"]);
    counts.push(await page.locator("[style*=disc]").count());
  }
  expect(counts).toEqual([2, 2, 2, 0]);
});

it("shows the owner his fields again when a picture got lost", async () => {
  await page.clock.install();
  await page.setContent('<input name="otp" value="4711">');
  await callFunction((script) => page.evaluate(script), "maskSecrets", ["lost", true, "sk_live_\\w+"]);
  expect(await page.locator("[style*=disc]").count()).toBe(1);
  await page.clock.fastForward(11_000);
  expect(await page.locator("[style*=disc]").count()).toBe(0);
});
