/*
 * Keeps the game profiles in the core's state: tells which one is active, switches between them,
 * and makes or updates one from partial input. Input is first matched to a known profile by id or
 * title. A match has its values merged, and anything else becomes a new profile with usual values
 * filled in. Changes go into the state first and are saved after that.
 */
import { freeId } from "#common/ids.ts";
import { webSearchAddress } from "#common/net/web-search.ts";
import { hasName } from "#common/text/has-name.ts";
import { plainly } from "#common/text/plainly.ts";
import { slugOf } from "#common/text/slug-of.ts";
import type { BotManagerCore } from "../manager/bot-manager-core.ts";
import { activeGameProfile, usualBossTimer, usualRotationKeys, type BossTimer, type GameProfile } from "./game-state.ts";

/**
 * The first NFC binding in the initial game state spells out the same id, so the two have to
 * change together.
 */
export const gameCopilotBotId = "ps5_gaming_copilot";

/**
 * Only the title is required, and even that may be blank: the input then goes to the profile with
 * the given id, or else to the active one.
 */
export type GameProfileInput = Pick<GameProfile, "gameTitle"> &
  Partial<Pick<GameProfile, "id" | "platform" | "genre" | "characterBuildName" | "damageFormulaRules" | "bisDatabaseUrls" | "tooltipOcrRules" | "bossTimers">>;

/** What the co-pilot knows about each of the owner's games. */
export function createGameProfiles(core: BotManagerCore) {
  const getActiveGameProfile = () => activeGameProfile(core.getState());

  async function selectGameProfile(activeGameProfileId: string): Promise<void> {
    // An unknown id is ignored without an error, so the active id isn't pointed at a profile that
    // doesn't exist.
    if (!core.getState().gameProfiles.some(({ id }) => id === activeGameProfileId)) return;
    core.change(() => ({ activeGameProfileId }));
    await core.save();
  }

  /** Whether the console's game becomes the active one. */
  async function setAutoSwitchGameProfiles(autoSwitchGameProfiles: boolean): Promise<void> {
    core.change(() => ({ autoSwitchGameProfiles, lastDetectedPs5Title: null }));
    await core.save();
  }

  /** It becomes the active one, and the co-pilot the active bot. */
  async function buildOrUpdateGameProfile(input: GameProfileInput): Promise<GameProfile> {
    const { gameProfiles } = core.getState();
    const title = input.gameTitle.trim();
    // Lower case serves the exact comparison and the slug only. The looser comparison needs the
    // title as typed, because inFigures reads numerals in capitals alone.
    const wanted = title.toLowerCase();
    const isCalled = ({ gameTitle }: GameProfile) => gameTitle.toLowerCase() === wanted;
    // Each title holds the empty one.
    const id = input.id
      || (wanted === "" && getActiveGameProfile().id)
      || (gameProfiles.find(isCalled) ?? gameProfiles.find(({ gameTitle }) => hasName(inFigures(gameTitle), inFigures(title))))?.id
      || freeId(`game_${slugOf(wanted)}`, (taken) => gameProfiles.some((profile) => profile.id === taken));
    // An id that the caller gave may still be unknown; a new profile is then built under that very
    // id.
    const known = gameProfiles.find((profile) => profile.id === id);
    const profile = known ? updated(known, { ...input, gameTitle: title }) : built(id, { ...input, gameTitle: title });
    // The profile goes to the front and its old entry is dropped, so an id isn't listed twice. The
    // title search takes the first match, which favours the profile that was built or updated
    // last.
    core.change(() => ({
      gameProfiles: [profile, ...gameProfiles.filter((other) => other.id !== id)],
      activeGameProfileId: id,
    }));
    core.activate(gameCopilotBotId);
    await core.save();
    return profile;
  }

  return { getActiveGameProfile, selectGameProfile, setAutoSwitchGameProfiles, buildOrUpdateGameProfile };
}

/** "Diablo IV" is "Diablo 4" to those who play it. */
export function inFigures(title: string): string {
  // A letter worth less than the one after it is subtracted: in "XIV", 10 - 1 + 5 gives 14. The
  // pattern reaches up to XIX, and needs a space before the numeral, so a title's first word stays
  // as it is.
  const digits: Readonly<Record<string, number>> = { I: 1, V: 5, X: 10 };
  return title.replace(/(?<=\s)(?=[IVX]+\b)X?(?:IX|IV|V?I{0,3})\b/g, (numeral) => {
    const values = [...numeral].map((letter) => digits[letter] ?? 0);
    return String(values.reduce((sum, value, place) => sum + (value < (values[place + 1] ?? 0) ? -value : value), 0));
  });
}

/**
 * Empty text and an empty list of links count as not given, so a partial input can't erase what is
 * known.
 */
function updated(known: GameProfile, input: GameProfileInput): GameProfile {
  return {
    ...known,
    gameTitle: input.gameTitle || known.gameTitle,
    characterBuildName: input.characterBuildName || known.characterBuildName,
    damageFormulaRules: input.damageFormulaRules || known.damageFormulaRules,
    tooltipOcrRules: input.tooltipOcrRules || known.tooltipOcrRules,
    bisDatabaseUrls: input.bisDatabaseUrls?.length ? input.bisDatabaseUrls : known.bisDatabaseUrls,
    bossTimers: withTimers(known.bossTimers, input.bossTimers),
    updatedAt: Date.now(),
  };
}

/** A new one for the same attack tells better when it comes. */
function withTimers(known: GameProfile["bossTimers"], timers: GameProfile["bossTimers"] = []): GameProfile["bossTimers"] {
  // Boss and attack together make the key, so two attacks of one boss keep a timer each.
  const attackOf = ({ bossName, attackName }: BossTimer) => plainly(`${bossName}: ${attackName}`);
  const attacks = new Set(timers.map(attackOf));
  return [...timers, ...known.filter((timer) => !attacks.has(attackOf(timer)))];
}

/**
 * Unlike an update, a list that is given but empty is kept here: no links or no boss timers is
 * then a choice, and only a missing list gets the usual one.
 */
function built(id: string, input: GameProfileInput): GameProfile {
  const { gameTitle: title } = input;
  const now = Date.now();
  return {
    id,
    gameTitle: title,
    platform: input.platform || "PS5 & PC",
    genre: input.genre || "Action / RPG",
    characterBuildName: input.characterBuildName || "Optimal Meta Build",
    damageFormulaRules: input.damageFormulaRules
      || "Base Weapon Damage * Primary Stat Multiplier * Additive Damage Bucket * Multiplicative [x] Modifiers * Crit Multiplier * Attack Speed.",
    bisDatabaseUrls: input.bisDatabaseUrls ?? [{ name: `${title} Maxroll / Wiki Guides`, url: webSearchAddress(`${title} best in slot build guide maxroll`) }],
    tooltipOcrRules: input.tooltipOcrRules
      || `Read weapon/armor base stats, multiplicative modifiers, cooldowns, and best-in-slot affixes for ${title}.`,
    skillRotationKeys: usualRotationKeys,
    bossTimers: input.bossTimers ?? [usualBossTimer(`boss_${now}`, title)],
    tradeWishlist: [],
    forSaleItems: [],
    updatedAt: now,
  };
}
