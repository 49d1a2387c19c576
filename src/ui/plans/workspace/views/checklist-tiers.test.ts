/*
 * Checks how steps are read, sorted and counted, and which provider is picked for the simple ones.
 */
import { expect, it } from "vitest";
import { defaultSettings } from "#settings/default-settings.ts";
import { pickTierAOffloadProvider, splitChecklistIntoTiers } from "./checklist-tiers.ts";

// Five of the six lines are steps, and the first is done, which leaves four open. The payment step
// has a mechanical word and a risky one, and the risky one wins, so three of four are simple: 75%.
// The step marked [~] counts as open.
it("tells small work from what needs care, and counts what is open", () => {
  const plan = [
    "- [x] Rename the labels in src/Card.tsx and package.json, then src/Card.tsx", "  * [ ] Fix typos in README.md.", "2. [~] Format the imports",
    "- [ ] Rename the payment table", "- [ ] Add comments", "- no step",
  ].join("\n");
  const split = splitChecklistIntoTiers("plan_1.md", plan);
  expect(split).toMatchObject({ detected: true, totalTasks: 4, tierACount: 3, tierBCount: 1, estimatedIdeQuotaSavedPct: 75 });
  // A file that is named twice is listed once, at its first place.
  expect(split.tasks[0]).toMatchObject({ id: "arb_1", checked: true, targetFiles: ["src/Card.tsx", "package.json"] });
  // The full stop that ends the sentence isn't taken into the file name.
  expect(split.tasks[1]?.targetFiles).toEqual(["README.md"]);
  // The name has none of the words of a plan file, and with nothing open the share is 0 and not a
  // division by zero.
  expect(splitChecklistIntoTiers("notes.md", "- [X] Done")).toMatchObject({ detected: false, totalTasks: 0, estimatedIdeQuotaSavedPct: 0 });
});

it("leaves small work to this computer, else to whoever the owner pays already", () => {
  const settings = { ...defaultSettings, activeProvider: "claude" as const };
  const withKey = (apiKey: string) => ({ ...settings, providers: { ...settings.providers, claude: { ...settings.providers.claude, apiKey } } });
  // The running local model comes first, although another provider is active.
  expect(pickTierAOffloadProvider({ settings, localOllamaOnline: true, activeLocalModelId: "qwen" })).toMatchObject({ provider: "ollama", modelId: "qwen", isZeroCreditLocal: true });
  // Nine characters are left once the blanks are trimmed, one too few for a key; the next case has
  // just ten.
  expect(pickTierAOffloadProvider({ settings: withKey(" 123456789 "), localOllamaOnline: false }).provider).toBe("central_router");
  expect(pickTierAOffloadProvider({ settings: withKey("1234567890"), localOllamaOnline: false })).toMatchObject({ provider: "byok", wholesaleUsdPerTurnEstimate: 0.002 });
});
