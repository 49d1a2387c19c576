// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { webAiFollowUp } from "#platform/ports.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { defaultSettings } from "#settings/default-settings.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { startModelServers, type ModelServers } from "../../../tests/world/models/model-servers.ts";
import { companyOnScreen } from "../store/plan-company.ts";
import { askArchitect } from "./ask-architect.ts";
import { completeArchitectReview, focusArchitectReview, reviewsState, startArchitectReview, startReviews } from "./records/review-store.ts";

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

function review(title: string, fullText: string, companyEntityId?: string): string {
  const reviewId = startArchitectReview({ gate: "plan_audit", source: "web_ai", provider: "claude", model: "", title, companyEntityId });
  completeArchitectReview(reviewId, { ok: fullText !== "", fullText });
  return reviewId;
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

it("tells the reviewer of one company's work nothing of another's", async () => {
  setShellBridge({ webAiReadContextFiles: async () => ({ files: [{ path: "package.json", content: "the studio's own code" }] }) } as unknown as ShellBridge);
  vi.spyOn(projectHub, "getActiveProject").mockReturnValue({ id: "p", name: "Studio", path: "/studio" } as ProjectRecord);
  review("Of the studio", "VERDICT: WARNINGS\n- The studio leaks", companyOnScreen.getState());
  focusArchitectReview(review("Of the tea shop", "", "tea_shop"));
  settle({ planReviewSource: "openai" });
  world.script.say("VERDICT: APPROVED\nYes.");
  expect(await askArchitect("Is it?")).toMatchObject({ ok: true });
  expect(JSON.stringify(world.script.requests.at(-1)?.body)).not.toMatch(/studio leaks|studio's own/);
  setShellBridge(null);
});
