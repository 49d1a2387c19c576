// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { webAiFollowUp } from "#platform/ports.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { defaultSettings } from "#settings/default-settings.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { startModelServers, type ModelServers } from "../../../tests/world/models/model-servers.ts";
import { askArchitect } from "./ask-architect.ts";
import { completeArchitectReview, reviewsState, startArchitectReview, startReviews } from "./review-store.ts";

vi.mock("#settings/settings-store.ts", { spy: true });

let world: ModelServers;
let stop = () => {};
beforeEach(async () => {
  localStorage.clear();
  world = await startModelServers();
  stop = startReviews();
});
afterEach(async () => {
  stop();
  await world.close();
});

function settle(changes: Partial<AppSettings>): void {
  const own = { apiKey: "key", baseUrl: world.addresses.openai, defaultModel: "gpt-5.4" };
  vi.mocked(loadSettings).mockReturnValue({ ...defaultSettings, providers: { ...defaultSettings.providers, openai: own }, ...changes });
}

function review(title: string, fullText: string): void {
  const reviewId = startArchitectReview({ gate: "plan_audit", source: "web_ai", provider: "claude", model: "", title });
  completeArchitectReview(reviewId, { ok: fullText !== "", fullText });
}

it("asks with the last review that says something, over an API or in an AI chat, and nobody outside where that isn't allowed", async () => {
  review("Sound", "VERDICT: APPROVED\n- All is well here");
  review("Broken", "");
  settle({ planReviewSource: "openai" });
  world.script.say("VERDICT: APPROVED\nYes.");
  const answer = await askArchitect("Is it?");
  expect(answer).toMatchObject({ ok: true });
  expect(JSON.stringify(world.script.requests.at(-1)?.body)).toMatch(/PREVIOUS ARCHITECT REVIEW \(Sound\):.*All is well here.*USER FOLLOW-UP QUESTION: Is it\?/);
  expect(reviewsState.getState().reviews[0]).toMatchObject({ gate: "direct_followup", title: "Consultant Follow-Up — Is it?" });

  const askChat = vi.fn(async () => ({ ok: true }));
  webAiFollowUp.fill(askChat);
  review("In a chat", "VERDICT: WARNINGS\n- Something is missing");
  settle({ planReviewSource: "web_ai" });
  await askArchitect("And now?");
  expect(askChat).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ providerHint: "claude", priorContext: expect.stringContaining("Something is missing") }));
  settle({ planReviewSource: "web_ai", strictLocalOnlyMode: true });
  expect(await askArchitect("And now?")).toMatchObject({ ok: false, error: expect.stringContaining("local models only") });
  expect(askChat).toHaveBeenCalledOnce();
});
