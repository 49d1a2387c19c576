/*
 * Defines the onboarding's answers and turns them into settings without storing anything.
 * `firstAnswers` fills the form from the current settings, the wizard edits the result, and
 * `settingsWith` lays it over whichever settings it is given, both for testing a key and for
 * finishing. The functions return new objects and leave their arguments untouched, so they can be
 * called repeatedly while the owner is still deciding.
 */
import { proposedCrewRateUsd, usualCrm } from "#bots/vertical/field-service.ts";
import type { AppSettings, ProviderId } from "#settings/app-settings.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";
import { withDetectedKey } from "../../docks/settings/providers/provider-changes.ts";
import { businessCardId, gamingCardId, softwareCardId } from "./experience-cards.ts";

/** What the owner has said of himself. Nothing of it is stored before the end. */
export interface OnboardingAnswers {
  ownerName: string;
  /**
   * Ids from `experienceCards`; the business, software and gaming ones also switch settings on.
   */
  pinnedCards: readonly string[];
  preferredIde: string;
  /**
   * This and the hourly rate are written to the settings even if the business card isn't pinned;
   * only `enabled` depends on the card.
   */
  crmProvider: string;
  crewHourlyRateUsd: number;
  hasPhoneDesk: boolean;
  /** "" for none. */
  localModel: string;
  providerKey: string;
  /** Whose key it is, where the owner had to say so. */
  keyProvider: ProviderId | null;
  /** What the studio opens with. */
  firstExperience: FirstExperience;
}

/** "" for the chat alone. */
type FirstExperience = "" | "coop_browser" | "visual_ide" | "voice_avatar";

/**
 * The app map is on offer only while the software card is pinned.
 */
export function firstExperiences({ pinnedCards }: OnboardingAnswers): { value: FirstExperience; label: string }[] {
  return [
    { value: "", label: "Chat" },
    { value: "coop_browser", label: "Browser" },
    { value: "voice_avatar", label: "Voice" },
    ...(pinnedCards.includes(softwareCardId) ? [{ value: "visual_ide" as const, label: "App map" }] : []),
  ];
}

/** The owner may have gone back, and taken off what it belongs to. */
export function firstExperienceOf(answers: OnboardingAnswers): FirstExperience {
  // If the owner picks "visual_ide" and then unpins the software card, the option is gone and this
  // yields "". The stored answer is untouched, so pinning the card again brings the choice back.
  return firstExperiences(answers).find(({ value }) => value === answers.firstExperience)?.value ?? "";
}

const gamingPack = "gaming_arpg_pack";

/**
 * An earlier office tool and hourly rate are proposed again, but a stored key is not carried into
 * the form.
 */
export function firstAnswers({ ownerName = "", preferredIde = "vscode", fieldServiceConfig }: AppSettings): OnboardingAnswers {
  return {
    ownerName,
    pinnedCards: ["everyday_web"],
    preferredIde,
    crmProvider: fieldServiceConfig?.crmProvider ?? usualCrm,
    crewHourlyRateUsd: fieldServiceConfig?.defaultHourlyRateUsd ?? proposedCrewRateUsd,
    hasPhoneDesk: false,
    localModel: "",
    providerKey: "",
    keyProvider: null,
    firstExperience: "",
  };
}

/**
 * The pack is taken out before it may be added, so it can't be listed twice: with the card pinned,
 * ["gaming_arpg_pack", "other"] becomes ["other", "gaming_arpg_pack"].
 */
export function skillPacksWith(answers: OnboardingAnswers, { installedSkillPacks = [] }: AppSettings): string[] {
  const others = installedSkillPacks.filter((pack) => pack !== gamingPack);
  return answers.pinnedCards.includes(gamingCardId) ? [...others, gamingPack] : others;
}

/** The settings that the answers make of the current ones. */
export function settingsWith(answers: OnboardingAnswers, settings: AppSettings): AppSettings {
  const { pinnedCards, localModel } = answers;
  const isBusiness = pinnedCards.includes(businessCardId);
  const isDeveloper = pinnedCards.includes(softwareCardId);
  const { local } = settings.providers;
  // The key is applied last, to the finished object, so the provider it belongs to can replace the
  // active one from `settings`. For the local model `||` is used, as "" must fall through to the
  // next candidate. `autoVerifyInboxCode` stands before its spread and is a mere default, whereas
  // `enabled` and the payroll gate stand after theirs and override stored values.
  return withDetectedKey({
    ...settings,
    ownerName: answers.ownerName.trim() || "Friend",
    hasCompletedOnboarding: true,
    experienceModes: ["companion", ...(isBusiness ? ["business_operator"] : []), ...(isDeveloper ? ["developer_architect"] : [])],
    installedSkillPacks: skillPacksWith(answers, settings),
    preferredIde: answers.preferredIde,
    showTokenBurnPill: isDeveloper ? settings.showTokenBurnPill : false,
    providers: {
      ...settings.providers,
      local: {
        ...local,
        defaultModel: localModel || local.defaultModel || ProviderCatalog.local.defaultModel,
        baseUrl: local.baseUrl || ProviderCatalog.local.defaultBaseUrl,
      },
    },
    telnyxConfig: { autoVerifyInboxCode: true, ...settings.telnyxConfig, enabled: isBusiness && answers.hasPhoneDesk },
    fieldServiceConfig: {
      ...settings.fieldServiceConfig,
      enabled: isBusiness,
      crmProvider: answers.crmProvider,
      defaultHourlyRateUsd: answers.crewHourlyRateUsd,
      requireHumanPayrollGate: true,
    },
  }, answers.providerKey, answers.keyProvider);
}
