// @vitest-environment happy-dom
import { expect, test } from "vitest";
import type { AppSettings } from "#settings/app-settings.ts";
import { defaultSettings } from "#settings/default-settings.ts";
import { firstAnswers, settingsWith, type OnboardingAnswers } from "./onboarding-answers.ts";

/**
 * Recognised as OpenRouter's by its form alone, unlike the "secret" used in other rows.
 */
const openRouterKey = `sk-or-v1-${"a".repeat(20)}`;
/**
 * Differs from the defaults where a change must show: the gaming pack has to go unless its card is
 * pinned, "other" has to survive, and the pill stays on only for a developer.
 */
const before: AppSettings = { ...defaultSettings, installedSkillPacks: ["gaming_arpg_pack", "other"], showTokenBurnPill: true };

// Each row names just the answers it changes and the settings it cares about. An empty
// `pinnedCards` is given in the first because "everyday_web" is pinned by default. The phone desk
// stays disabled without the business card, even when ticked. In the last row the spaces around
// the key are trimmed, and the key decides the active provider although a local model was chosen
// as well.
test.each<[what: string, answers: Partial<OnboardingAnswers>, expected: Partial<AppSettings>]>([
  ["nothing", { pinnedCards: [] }, {
    ownerName: "Friend",
    hasCompletedOnboarding: true,
    experienceModes: ["companion"],
    installedSkillPacks: ["other"],
    showTokenBurnPill: false,
    activeProvider: "gemini",
    telnyxConfig: { enabled: false, autoVerifyInboxCode: true },
    providers: before.providers,
  }],
  ["a business and software", { ownerName: " Maria ", pinnedCards: ["software_engineering", "business_field_service"], crewHourlyRateUsd: 90 }, {
    ownerName: "Maria",
    experienceModes: ["companion", "business_operator", "developer_architect"],
    showTokenBurnPill: true,
    telnyxConfig: { enabled: false, autoVerifyInboxCode: true },
    fieldServiceConfig: { enabled: true, crmProvider: "jobber", defaultHourlyRateUsd: 90, requireHumanPayrollGate: true },
  }],
  ["a phone desk without a business", { hasPhoneDesk: true }, { telnyxConfig: { enabled: false, autoVerifyInboxCode: true } }],
  ["games", { pinnedCards: ["gaming"] }, { installedSkillPacks: ["other", "gaming_arpg_pack"] }],
  ["an unknown key", { providerKey: "secret" }, { activeProvider: "gemini", providers: before.providers }],
  ["a key that its owner knows", { providerKey: "secret", keyProvider: "deepseek" }, {
    activeProvider: "deepseek",
    providers: { ...before.providers, deepseek: { ...before.providers.deepseek, apiKey: "secret" } },
  }],
  ["a key", { providerKey: ` ${openRouterKey} `, localModel: "qwen3.5:4b" }, {
    activeProvider: "openrouter",
    providers: {
      ...before.providers,
      openrouter: { ...before.providers.openrouter, apiKey: openRouterKey, defaultModel: "google/gemini-3.8-flash" },
      local: { ...before.providers.local, defaultModel: "qwen3.5:4b" },
    },
  }],
])("%s", (_, answers, expected) => {
  // The answers start from the defaults but are applied to `before`, so what is kept from existing
  // settings can be told from what an answer sets. `toMatchObject` ignores settings that a row
  // doesn't mention.
  expect(settingsWith({ ...firstAnswers(defaultSettings), ...answers }, before)).toMatchObject(expected);
});
