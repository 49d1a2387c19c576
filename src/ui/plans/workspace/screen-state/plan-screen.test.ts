// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import type { EditedPlan } from "./kept-drafts.ts";
import { changePlanScreen } from "./plan-screen.ts";

// Follows two drafts from typing to storage and back, then takes one of them away.
it("keeps what the owner has begun to write, also for another window, and leaves no secret behind", async () => {
  const edited = (markdown: string): EditedPlan => ({ title: "Tea", markdown, basedOn: 1, steps: [] });
  const [tea, key] = [{ companyEntityId: "shop", planId: "tea" }, { companyEntityId: "shop", planId: "key" }];
  // These changes and the next ones fall within the same pause, so only the last state of each
  // plan is expected in the storage.
  for (const plan of [tea, key]) changePlanScreen(plan, { edited: edited("As it was") });
  changePlanScreen(tea, { edited: edited("# Tea, half wri"), wish: "Add sug" });
  changePlanScreen(key, { edited: edited("Deploy with sk_live_0123456789abcdefXYZ") });
  // Writing waits for a pause of 300 ms after the last change, so the test waits until something
  // has arrived.
  await vi.waitUntil(() => sessionStorage.length > 0);
  expect(JSON.stringify([{ ...sessionStorage }, { ...localStorage }])).not.toContain("sk_live");
  // The modules imported from here on start with empty memory, as after a reload, so what they
  // return must come from the storage.
  vi.resetModules();
  const { readKeptScreens } = await import("./kept-screens.ts");
  expect(readKeptScreens()).toEqual({
    "shop:tea": { edited: edited("# Tea, half wri"), wish: "Add sug" },
    "shop:key": { edited: edited("Deploy with •••") },
  });

  const { findDraft } = await import("./kept-drafts.ts");
  expect([findDraft("shop:tea"), findDraft("shop:key")]).toEqual([edited("# Tea, half wri"), edited("Deploy with •••")]);
  changePlanScreen(tea, { edited: undefined });
  // Leaving the page writes at once, without the pause. With edited undefined, the draft must also
  // go from the storage that outlasts the window.
  dispatchEvent(new Event("pagehide"));
  expect(Object.keys(localStorage).filter((stored) => stored.includes("shop:tea"))).toEqual([]);
});
