import { z } from "zod";
import { entriesOf } from "#common/stored/entries.ts";

const gameProfileSchema = z.looseObject({
  id: z.string(),
  gameTitle: z.string(),
  platform: z.string(),
  genre: z.string(),
  characterBuildName: z.string(),
  /** How the game counts damage, in words for the model. */
  damageFormulaRules: z.string(),
  bisDatabaseUrls: z.array(z.object({ name: z.string(), url: z.string() })),
  tooltipOcrRules: z.string(),
  skillRotationKeys: z.array(z.object({ key: z.string(), label: z.string(), cooldownMs: z.number() })),
  bossTimers: z.array(
    z.object({
      id: z.string(),
      bossName: z.string(),
      attackName: z.string(),
      cooldownSec: z.number(),
      warningSecBefore: z.number(),
      weaknessElement: z.string(),
      calloutText: z.string(),
    }),
  ),
  tradeWishlist: z.array(z.unknown()),
  forSaleItems: z.array(z.unknown()),
  updatedAt: z.number(),
});

/** What a tapped tag switches to. */
const nfcBindingSchema = z.object({
  id: z.string(),
  tagUid: z.string(),
  label: z.string(),
  botId: z.string(),
  gameProfileId: z.string().optional(),
  command: z.string(),
});

export const storedGameFields = {
  gameProfiles: entriesOf(gameProfileSchema),
  activeGameProfileId: z.string(),
  autoSwitchGameProfiles: z.boolean(),
  ps5ConsoleIp: z.string(),
  nfcBindings: entriesOf(nfcBindingSchema),
};

const storedGameSchema = z.object(storedGameFields);
type StoredGameState = z.infer<typeof storedGameSchema>;
export type GameProfile = z.infer<typeof gameProfileSchema>;
export type NfcBinding = z.infer<typeof nfcBindingSchema>;

export interface LiveDpsState {
  currentDps: number;
  average10sDps: number;
  peakBurstDps: number;
  highestSingleHit: number;
  critRateObservedPct: number;
  overpowerRateObservedPct: number;
  activeBossHpPct: number | null;
  estimatedBossTtkSec: number | null;
  detectedWeaknessElement: string;
  lastHazardDetected: string | null;
  lastSafeDodgeDirection: string | null;
  lastCapturedFrameDataUrl: string | null;
  lastCapturedWindowName: string | null;
}

export interface TradeFeedEntry {
  id: string;
  timestamp: number;
  text: string;
  type: "snipe" | "sale" | "info";
}

/** The game co-pilot's part of the bot manager's state. */
export interface GameState extends StoredGameState {
  lastDetectedPs5Title: string | null;
  playMode: string;
  autoDodgeGroundHazards: boolean;
  tradeSniperActive: boolean;
  dualSenseConnected: boolean;
  dualSenseName: string | null;
  activeBossTimer: { bossName: string; attackName: string; secondsRemaining: number; weaknessElement: string } | null;
  liveDps: LiveDpsState;
  tradeActivityFeed: readonly TradeFeedEntry[];
}

const diabloProfile: GameProfile = {
  id: "diablo4",
  gameTitle: "Diablo IV",
  platform: "PS5 & PC",
  genre: "Action / RPG",
  characterBuildName: "Optimal Meta Build",
  damageFormulaRules:
    "Weapon damage × main stat × skill ranks × (1 + sum of all additive [+] bonuses) × each multiplicative [x] bonus × critical hits × vulnerable × attack speed. One [x] bonus outweighs a larger [+] bonus.",
  bisDatabaseUrls: [{ name: "Maxroll Diablo IV build guides", url: "https://maxroll.gg/d4/build-guides" }],
  tooltipOcrRules:
    "Read item power, weapon DPS, attacks per second, the aspect with its [x] value, every affix with its number, greater affixes (*) and ranks to skills.",
  skillRotationKeys: [
    { key: "1", label: "Primary Buff / Defensive (L1)", cooldownMs: 5000 },
    { key: "2", label: "Secondary Skill (R1)", cooldownMs: 3500 },
    { key: "3", label: "Ultimate / Burst (Triangle)", cooldownMs: 12_000 },
    { key: "4", label: "Core Attack (Square)", cooldownMs: 350 },
  ],
  bossTimers: [
    {
      id: "boss_diablo4_main",
      bossName: "Diablo IV Main Boss",
      attackName: "Heavy Telegraphed AoE Slam",
      cooldownSec: 20,
      warningSecBefore: 3,
      weaknessElement: "Critical / Elemental Weakness Window",
      calloutText: "Boss heavy AoE slam in 3 seconds — Evade now!",
    },
  ],
  tradeWishlist: [],
  forSaleItems: [],
  updatedAt: 0,
};

export function initialGameState(now: number): GameState {
  return {
    gameProfiles: [diabloProfile],
    activeGameProfileId: diabloProfile.id,
    autoSwitchGameProfiles: true,
    lastDetectedPs5Title: null,
    playMode: "manual_copilot",
    autoDodgeGroundHazards: true,
    tradeSniperActive: false,
    ps5ConsoleIp: "",
    dualSenseConnected: false,
    dualSenseName: null,
    activeBossTimer: null,
    liveDps: {
      currentDps: 48_500_000,
      average10sDps: 44_200_000,
      peakBurstDps: 112_400_000,
      highestSingleHit: 68_500_000,
      critRateObservedPct: 64.5,
      overpowerRateObservedPct: 18.2,
      activeBossHpPct: null,
      estimatedBossTtkSec: null,
      detectedWeaknessElement: "Lightning / Vulnerable + Multiplicative [x] Core Ranks",
      lastHazardDetected: null,
      lastSafeDodgeDirection: null,
      lastCapturedFrameDataUrl: null,
      lastCapturedWindowName: null,
    },
    tradeActivityFeed: [
      {
        id: "tr_init",
        timestamp: now,
        text: "Trade sniper and merchant are ready for the Diablo IV trade channel and diablo.trade.",
        type: "info",
      },
    ],
    nfcBindings: [
      {
        id: "nfc_ps5_d4",
        tagUid: "04:A1:7C:92",
        label: "Desk Tag — Wake PS5 & Load Diablo IV Bot",
        botId: "ps5_gaming_copilot",
        gameProfileId: "diablo4",
        command: "Wake PS5 and activate Diablo IV Co-Pilot",
      },
      {
        id: "nfc_night_mode",
        tagUid: "04:B8:22:1F",
        label: "Bedside Tag — Night Receptionist & Smart Home Mode",
        botId: "ai_receptionist_closer",
        command: "Switch to Night Shift Receptionist and dim smart lights",
      },
    ],
  };
}
