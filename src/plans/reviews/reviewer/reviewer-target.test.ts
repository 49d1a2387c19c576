/*
 * Checks as a table which model is asked and how it is reached. A row lays its settings over the
 * defaults, adds a choice, and names only the fields of the target that matter to it. The rows
 * count on no cloud gateway being connected: with one, the second would get the hosted model
 * instead of the local one.
 */
import { expect, it } from "vitest";
import type { AppSettings, ProviderId } from "#settings/app-settings.ts";
import { defaultSettings } from "#settings/default-settings.ts";
import { resolveReviewerTarget, type ReviewerChoice, type ReviewerTarget } from "./reviewer-target.ts";

const withKeys = (...ids: ProviderId[]): AppSettings["providers"] => {
  // Key and address carry the provider's id, so a mix of two providers would show. The empty
  // default model lets the catalog's own come through.
  const keys = ids.map((id) => [id, { apiKey: `${id}'s key`, baseUrl: `https://${id}.test`, defaultModel: "" }]);
  return { ...defaultSettings.providers, ...Object.fromEntries(keys) };
};
/**
 * In the last row none of these may turn up, because another provider steps in for the one they
 * were meant for.
 */
const ofProfile = { modelOverride: "gemini-4-argon", apiKeyOverride: "profile's key", baseUrlOverride: "https://profile.test" };

it.each<[string, Partial<AppSettings>, ReviewerChoice, Partial<ReviewerTarget>]>([
  ["the provider of the chat, where he has its key", { providers: withKeys("claude", "groq"), activeProvider: "groq" }, {}, { provider: "groq", apiKey: "groq's key" }],
  ["the model at home without any key", {}, {}, { provider: "local", model: "gemma4:e4b-it-qat", baseUrl: "http://127.0.0.1:11434/v1" }],
  ["the model at home where nothing may leave it", { providers: withKeys("claude"), strictLocalOnlyMode: true }, {}, { provider: "local" }],
  ["whom he has named, also without a key", { providers: withKeys("openai") }, { providerOverride: "claude" }, { provider: "claude", apiKey: "" }],
  ["a profile's model", {}, { ...ofProfile, providerOverride: "gemini_byok" }, { model: "gemini-4-argon", apiKey: "profile's key", baseUrl: "https://profile.test" }],
  [
    "another provider where the hosted models are missing, as that one is set up",
    { providers: withKeys("openai"), surgicalReviewerProvider: "vyra_cloud", surgicalReviewerModel: "gemini-3.8-flash" },
    ofProfile,
    { provider: "openai", model: "gpt-5.4", apiKey: "openai's key", baseUrl: "https://openai.test" },
  ],
])("asks %s", (_, settings, choice, target) => {
  expect(resolveReviewerTarget({ ...defaultSettings, ...settings }, choice)).toMatchObject(target);
});
