/*
 * Defines the shape of the co-pilot's state, its starting values and how the active profile is
 * found. The zod schemas describe the part that is stored, and the TypeScript types are inferred
 * from them, so a stored field is declared once. GameState adds what belongs to the running
 * session, such as the play mode, the window in view and the last readings.
 */
import { z } from "zod";
import type { GameWindow } from "#common/operations/game-operations.ts";
import { entriesOf } from "#common/stored/entries.ts";

/**
 * A loose object lets keys through that aren't listed here, so parsing a profile with additional
 * fields doesn't drop them.
 */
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

/**
 * A field added here also becomes part of GameState, and initialGameState then has to give it a
 * value.
 */
export const storedGameFields = {
  gameProfiles: entriesOf(gameProfileSchema),
  activeGameProfileId: z.string(),
  autoSwitchGameProfiles: z.boolean(),
  ps5ConsoleIp: z.string(),
  nfcBindings: entriesOf(nfcBindingSchema),
};

const storedGameSchema = z.object(storedGameFields);
/**
 * The schema above serves only to infer this type.
 */
type StoredGameState = z.infer<typeof storedGameSchema>;
export type GameProfile = z.infer<typeof gameProfileSchema>;

export type BossTimer = GameProfile["bossTimers"][number];

/** What was last seen of the game, and what the gear is worth in it. */
export interface LiveDpsState {
  /** Of the item that was compared last; null before that. */
  currentDps: number | null;
  /**
   * Also the earlier reading for the next look: the time to kill and the boss announcements both
   * come from comparing it with the new one. Null when the last look found no health bar value.
   */
  activeBossHpPct: number | null;
  /**
   * Null unless two looks in a row had a reading above zero and the second was lower.
   */
  estimatedBossTtkSec: number | null;
  detectedWeaknessElement: string | null;
  /**
   * Kept from look to look, so that the same kind of hazard isn't announced again while it lasts.
   */
  lastHazardDetected: string | null;
  lastSafeDodgeDirection: string | null;
  /**
   * Dropped when play ends, while the window's name below stays.
   */
  lastCapturedFrameDataUrl: string | null;
  lastCapturedWindowName: string | null;
}

/**
 * One line of the trade feed. It is written only after the game's host has accepted the text.
 */
export interface TradeFeedEntry {
  id: string;
  timestamp: number;
  text: string;
  /**
   * A whisper to a seller is a "snipe", an offer in the trade chat a "sale".
   */
  type: "snipe" | "sale" | "info";
}

/** In the first the owner plays alone, and no key is ever pressed. */
export type PlayMode = "manual_copilot" | "rotation_assist" | "full_autoplay";

/** The game co-pilot's part of the bot manager's state. */
export interface GameState extends StoredGameState {
  /**
   * Set back to null whenever automatic switching is turned on or off.
   */
  lastDetectedPs5Title: string | null;
  playMode: PlayMode;
  /** The window that the owner has let the co-pilot see; null while it sees none. */
  playedWindow: GameWindow | null;
  /**
   * Has an effect only outside "manual_copilot"; in that mode a hazard is announced but not
   * dodged.
   */
  autoDodgeGroundHazards: boolean;
  dualSenseConnected: boolean;
  dualSenseName: string | null;
  activeBossTimer: { bossName: string; attackName: string; secondsRemaining: number; weaknessElement: string } | null;
  liveDps: LiveDpsState;
  /**
   * Newest first, and cut to 30 entries by the trade chat.
   */
  tradeActivityFeed: readonly TradeFeedEntry[];
}

/**
 * New profiles take this very array, not a copy, so changing it in place would change it for all
 * of them.
 */
export const usualRotationKeys: GameProfile["skillRotationKeys"] = [
  { key: "1", label: "Primary Buff / Defensive (L1)", cooldownMs: 5000 },
  { key: "2", label: "Secondary Skill (R1)", cooldownMs: 3500 },
  { key: "3", label: "Ultimate / Burst (Triangle)", cooldownMs: 12_000 },
  { key: "4", label: "Core Attack (Square)", cooldownMs: 350 },
];

/**
 * The callout names the seconds in words, so it has to change along with warningSecBefore.
 */
export function usualBossTimer(id: string, gameTitle: string): BossTimer {
  return {
    id,
    bossName: `${gameTitle} Main Boss`,
    attackName: "Heavy Telegraphed AoE Slam",
    cooldownSec: 20,
    warningSecBefore: 3,
    weaknessElement: "Critical / Elemental Weakness Window",
    calloutText: "Boss heavy AoE slam in 3 seconds — Evade now!",
  };
}

/**
 * Both the first profile of a new state and the last resort of activeGameProfile. Its id is also
 * named by an NFC binding below. An updatedAt of 0 makes it older than a profile that was changed
 * since.
 */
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
  skillRotationKeys: usualRotationKeys,
  bossTimers: [usualBossTimer("boss_diablo4_main", "Diablo IV")],
  tradeWishlist: [],
  forSaleItems: [],
  updatedAt: 0,
};

/**
 * Dodging starts switched on, yet no key is pressed, because the mode starts as "manual_copilot".
 */
export function initialGameState(): GameState {
  return {
    gameProfiles: [diabloProfile],
    activeGameProfileId: diabloProfile.id,
    autoSwitchGameProfiles: true,
    lastDetectedPs5Title: null,
    playMode: "manual_copilot",
    playedWindow: null,
    autoDodgeGroundHazards: true,
    ps5ConsoleIp: "",
    dualSenseConnected: false,
    dualSenseName: null,
    activeBossTimer: null,
    liveDps: {
      currentDps: null,
      activeBossHpPct: null,
      estimatedBossTtkSec: null,
      detectedWeaknessElement: null,
      lastHazardDetected: null,
      lastSafeDodgeDirection: null,
      lastCapturedFrameDataUrl: null,
      lastCapturedWindowName: null,
    },
    tradeActivityFeed: [],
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

/**
 * Falls back from the active id to the first profile, then to the built-in one, so callers get a
 * profile even when the list is empty or the id is stale.
 */
export function activeGameProfile({ gameProfiles, activeGameProfileId }: Pick<GameState, "gameProfiles" | "activeGameProfileId">): GameProfile {
  return gameProfiles.find(({ id }) => id === activeGameProfileId) ?? gameProfiles[0] ?? diabloProfile;
}
