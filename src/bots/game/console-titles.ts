/*
 * Asks the console through the shell which game it runs, and makes that game's profile the active
 * one. A check on demand and a watcher on a timer share the same path: read the title, find a
 * profile that fits, or else build a new one. The last title seen is kept in the state, so the
 * watcher acts only when the title changes.
 */
import { hasName } from "#common/text/has-name.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { BotManagerCore } from "../manager/bot-manager-core.ts";
import { gameCopilotBotId, inFigures, type createGameProfiles } from "./game-profiles.ts";
import type { GameProfile } from "./game-state.ts";
import { every } from "./steady-timer.ts";

/**
 * Where nothing was detected, title and profile are null.
 */
export interface Ps5TitleCheckResult {
  detected: boolean;
  titleName: string | null;
  profile: GameProfile | null;
  autoCreatedNewProfile: boolean;
}

const watchMs = 5500;
const notDetected: Ps5TitleCheckResult = { detected: false, titleName: null, profile: null, autoCreatedNewProfile: false };

/** Follows which game the owner's console runs. */
export function createConsoleTitles(core: BotManagerCore, profiles: ReturnType<typeof createGameProfiles>) {
  /** `address`: where the owner says that it is. */
  async function checkPs5RunningTitleNow(address = ""): Promise<Ps5TitleCheckResult> {
    const titleName = await readRunningTitle(address);
    return titleName ? switchToGame(titleName) : notDetected;
  }

  async function readRunningTitle(address = ""): Promise<string> {
    const { ps5ConsoleIp } = core.getState();
    const place = address || ps5ConsoleIp;
    // The network may have given it another address since.
    const answer = (place && await askConsole(place)) || await askConsole();
    if (!answer) return "";
    // An address is kept if none was known, or if the console answered at the one the owner has
    // just given. It must look like four groups of digits. This happens even when no game is
    // running.
    if ((!ps5ConsoleIp || answer.ps5Ip === address) && /^\d+(\.\d+){3}$/.test(answer.ps5Ip)) core.change(() => ({ ps5ConsoleIp: answer.ps5Ip }));
    return answer.runningTitleName.trim();
  }

  async function switchToGame(titleName: string): Promise<Ps5TitleCheckResult> {
    // Noted before the profile changes, so that the watcher's next look doesn't take the same
    // title for a new one.
    core.change(() => ({ lastDetectedPs5Title: titleName }));
    const { gameProfiles, activeGameProfileId } = core.getState();
    const known = findGame(gameProfiles, titleName);
    if (known) {
      // If the profile is active already, nothing is selected, but the noted title still has to be
      // announced.
      if (known.id !== activeGameProfileId) await profiles.selectGameProfile(known.id);
      else core.emit();
      return { detected: true, titleName, profile: known, autoCreatedNewProfile: false };
    }
    const profile = await profiles.buildOrUpdateGameProfile({
      gameTitle: titleName,
      characterBuildName: `${titleName} Auto-Detected PS5 Profile`,
      damageFormulaRules: `Auto-generated profile for ${titleName}. Ask Vyra Bot to customize specific damage formulas, boss timers, or Best-in-Slot links for your current build.`,
    });
    return { detected: true, titleName, profile, autoCreatedNewProfile: true };
  }

  /** Only for a bot that plays. Gives back what ends it. */
  function startPs5AutoTitleWatcher(onNewGame: (title: string, profile: GameProfile) => void): () => void {
    return every(watchMs, async () => {
      const { activeBotId, autoSwitchGameProfiles } = core.getState();
      const bot = core.find(activeBotId);
      // Checked before the console is asked, so nothing goes out to the network while following is
      // off or another kind of bot is active.
      if (!autoSwitchGameProfiles || !bot || (bot.id !== gameCopilotBotId && bot.category !== "gaming")) return;
      const titleName = await readRunningTitle();
      // The owner may have chosen another profile since this game began.
      if (!titleName || titleName === core.getState().lastDetectedPs5Title) return;
      const { profile, autoCreatedNewProfile } = await switchToGame(titleName);
      if (autoCreatedNewProfile && profile) onNewGame(titleName, profile);
    });
  }

  return { checkPs5RunningTitleNow, startPs5AutoTitleWatcher };
}

/** Without an address, every console in the network is asked. */
async function askConsole(address?: string) {
  // No shell, a shell without this operation, a rejected call and an answer that isn't ok all end
  // as null.
  const answer = await getShellBridge()?.ps5CheckRunningTitle?.(address).catch(() => null);
  return answer?.ok ? answer : null;
}

/** The owner may play several of a series: a profile that only begins alike comes last. */
function findGame(profiles: readonly GameProfile[], running: string): GameProfile | undefined {
  const title = inFigures(running);
  const withoutEdition = ({ gameTitle }: GameProfile) => inFigures(gameTitle.split("(")[0]?.trim() ?? "");
  const firstWord = ({ gameTitle }: GameProfile) => gameTitle.split(/[\s(:-]/)[0] ?? "";
  // Each pass goes through all profiles before a looser one begins, so a close match late in the
  // list wins over a vague one early in it. First comes the running title within a profile's
  // title, then the profile's title up to its bracket within the running one, then its first word.
  return profiles.find((profile) => hasName(inFigures(profile.gameTitle), title))
    ?? profiles.find((profile) => withoutEdition(profile) && hasName(title, withoutEdition(profile)))
    ?? profiles.find((profile) => firstWord(profile).length >= 4 && title.toLowerCase().includes(firstWord(profile).toLowerCase()));
}
