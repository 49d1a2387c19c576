// @vitest-environment happy-dom
import { beforeEach, expect, it } from "vitest";
import { chosenReviewer, profilesOf } from "#plans/reviews/reviewer/chosen-reviewer.ts";
import { loadSettings, secretsAreFetched, startSettings, updateSettings } from "#settings/settings-store.ts";
import { deleteReviewerProfile, restoreReviewerProfile, saveReviewerProfile } from "./reviewer-profiles.ts";

beforeEach(async () => {
  startSettings();
  // Saving a profile is refused while the settings still await their secrets, so the test can't
  // start before they are there.
  await secretsAreFetched();
});

it("sets up a model of the owner's own, keeps its key out of the store, and asks it from then on", async () => {
  // A profile set up under "web_ai" is stored for "gemini_byok", and the chosen source moves along
  // with it.
  await updateSettings((settings) => ({ ...settings, planReviewSource: "web_ai" }));
  // The blank label gives way to the model ID, and the spaces around the ID are trimmed.
  const typed = { label: " ", modelId: " carbon-9 ", apiKey: "a-key-of-its-own", baseUrl: "" };
  expect(await saveReviewerProfile("", { ...typed, modelId: " " })).toMatchObject({ ok: false });
  await saveReviewerProfile("", typed);
  expect(chosenReviewer(loadSettings())).toEqual({ source: "gemini_byok", model: "carbon-9", apiKey: "a-key-of-its-own", baseUrl: "" });
  expect(JSON.stringify(localStorage)).not.toContain("a-key-of-its-own");

  // The empty default keeps an empty list from failing in the destructuring, so that the check
  // below can tell what is wrong.
  const [[id, profile] = []] = profilesOf(loadSettings(), "gemini_byok");
  if (!id || !profile) throw new Error("It isn't listed.");
  expect(profile.label).toBe("carbon-9");
  await updateSettings((settings) => ({ ...settings, planReviewSource: "claude" }));
  expect(profilesOf(loadSettings(), "claude")).toEqual([]);
  await deleteReviewerProfile(id);
  expect(profilesOf(loadSettings(), "gemini_byok")).toEqual([]);

  // "claude" is still the chosen source at this point, so it is the third argument that brings
  // "gemini_byok" back.
  await restoreReviewerProfile(id, profile, "gemini_byok");
  expect(chosenReviewer(loadSettings())).toMatchObject({ source: "gemini_byok", model: "carbon-9", apiKey: "a-key-of-its-own" });
  // An ID that exists already is overwritten, and a name typed as people write it is stored in the
  // form of a model ID.
  await saveReviewerProfile(id, { ...typed, modelId: "Gemini 3.8 Flash" });
  expect(chosenReviewer(loadSettings()).model).toBe("gemini-3.8-flash");
});
