// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { GameOperations } from "#common/operations/game-operations.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { createBotManager } from "../manager/bot-manager.ts";
import type { BotManager } from "../manager/bot-manager-types.ts";
import type { GameCompanion } from "./game-companion.ts";
import { keysOfTick } from "./play-modes.ts";

const game = { id: 7, title: "Arena" };
/**
 * A successful look at the screen with no danger in it. Tests spread it and add what they need.
 */
const sight = { ok: true, dataUrl: "data:,", sourceName: "Arena", hazardDetected: false } as const;
let manager: BotManager;
let companion: GameCompanion;
/**
 * One mock for each game operation, typed by the real signatures, so an operation that is added
 * must be mocked here too.
 */
let shell: { [Name in keyof GameOperations]: ReturnType<typeof vi.fn<GameOperations[Name]>> };

beforeEach(async () => {
  // Comes before the manager is created, so that its timers run on the fake clock as well.
  vi.useFakeTimers();
  localStorage.clear();
  shell = {
    gameListWindows: vi.fn(async () => ({ ok: true, windows: [game] })),
    gameStartPlay: vi.fn(async () => ({ ok: true })),
    gameCaptureScreen: vi.fn(async () => sight),
    gameSendInput: vi.fn(async () => ({ ok: true, isPressed: true })),
    gameEmergencyStop: vi.fn(async () => {}),
    ps5CheckRunningTitle: vi.fn(async () => ({ ok: false, error: "none" })),
  };
  // The bridge has to stand before the companion first calls the shell.
  setShellBridge(shell as unknown as ShellBridge);
  manager = createBotManager();
  companion = await manager.openGameCompanion();
});

afterEach(() => {
  // Ends the loops while the clock is still fake, so that none reaches into the next test.
  companion.stopLoops();
  setShellBridge(null);
  vi.useRealTimers();
});

test("who only watches calls out boss and dangers, and presses nothing", async () => {
  const said: string[] = [];
  await companion.setPlayMode("manual_copilot", (text) => said.push(text), game);
  expect(shell.gameStartPlay).toHaveBeenCalledWith({ windowId: 7, mayPressKeys: false });
  // From 80 to 74 the boss passes 75, which is called out once, and 70 passes no further mark. The
  // fire is seen twice in the same place but announced once.
  for (const seen of [
    { estimatedBossHpPercent: 80 },
    { estimatedBossHpPercent: 74, hazardDetected: true, hazardType: "fire", safeDodgeDirection: "bottomRight" },
    { estimatedBossHpPercent: 70, hazardDetected: true, hazardType: "fire", safeDodgeDirection: "bottomRight" },
  ]) {
    shell.gameCaptureScreen.mockResolvedValueOnce({ ...sight, ...seen });
    // One look at the screen for each 1800 ms, so each step uses up one of the queued pictures.
    await vi.advanceTimersByTimeAsync(1800);
  }
  expect(said).toEqual(["Watching Arena. I press no keys.", "Boss down to 75%.", "Ground hazard detected (fire) — move to bottom right!"]);
  expect(manager.getState().liveDps.estimatedBossTtkSec).toBe(35);
  expect(shell.gameSendInput).not.toHaveBeenCalled();
});

test("the co-pilot gives the controls back when the game leaves the front, and goes on watching", async () => {
  const said: string[] = [];
  await companion.setPlayMode("rotation_assist", (text) => said.push(text), game);
  shell.gameCaptureScreen.mockResolvedValueOnce({ ...sight, hazardDetected: true, hazardType: "fire", safeDodgeDirection: "bottomRight" });
  await vi.advanceTimersByTimeAsync(1800);
  expect(shell.gameSendInput.mock.calls.map(([{ keys }]) => keys)).toEqual([["4"], [" ", "{DOWN}"]]);

  shell.gameSendInput.mockResolvedValue({ ok: false, error: "Another window came to the front." });
  // Time enough for several more key presses. The count of three shows that the first refusal ends
  // them.
  await vi.advanceTimersByTimeAsync(6000);
  expect(shell.gameSendInput).toHaveBeenCalledTimes(3);
  expect(said.at(-1)).toBe("Another window came to the front. You have the controls.");
  // The window is still being played in, but the mode has fallen back to the one that presses
  // nothing.
  expect(manager.getState()).toMatchObject({ playMode: "manual_copilot", playedWindow: game });
});

test("a session that can't begin, or of which nothing is seen any more, ends and says why", async () => {
  const said: string[] = [];
  shell.gameStartPlay.mockResolvedValueOnce({ ok: false, error: "The game's window is closed." });
  await companion.setPlayMode("full_autoplay", (text) => said.push(text), game);
  expect(manager.getState().playedWindow).toBeNull();

  // This session gets an empty callback, so `said` keeps only the reason from the first one.
  await companion.setPlayMode("full_autoplay", () => {}, game);
  shell.gameCaptureScreen.mockResolvedValue({ ok: false, error: "The play has ended." });
  await vi.advanceTimersByTimeAsync(10_000);
  // Ten seconds would allow several looks. A single one shows that the loop ends at the first
  // failure.
  expect(shell.gameCaptureScreen).toHaveBeenCalledOnce();
  expect(shell.gameEmergencyStop).toHaveBeenCalledTimes(2);
  expect(said).toEqual(["The game's window is closed."]);
});

test("keys have their turns", () => {
  // Tick 30 isn't a multiple of four, so no walking key follows the four others.
  expect(keysOfTick(30, "full_autoplay")).toEqual(["4", "2", "1", "3"]);
  // Walking takes its turn every fourth tick, through four directions, and starts over at tick 20.
  expect([4, 8, 12, 16, 20].map((tick) => keysOfTick(tick, "full_autoplay").at(-1))).toEqual(["w", "a", "s", "d", "w"]);
  // The same tick 4 brings no walking key here, as the co-pilot leaves the moving to the player.
  expect(keysOfTick(4, "rotation_assist")).toEqual(["4"]);
});

test("a countdown warns before each attack", async () => {
  const callOut = vi.fn();
  const [timer] = companion.getActiveGameProfile().bossTimers;
  // The guard is for the type. Without a timer, the expectations below would fail.
  if (timer) companion.startBossCountdownTimer(timer, callOut);
  // The profile's first timer takes 20 seconds and warns at 3. After 16 seconds 4 are left, and
  // one second later the call is due.
  await vi.advanceTimersByTimeAsync(16_000);
  expect(callOut).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1000);
  expect(callOut).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(3000);
  // After 20 seconds in all, the count is back at its full length instead of 0.
  expect(manager.getState().activeBossTimer?.secondsRemaining).toBe(20);
  companion.stopBossCountdownTimer();
});

test("a game that the console runs becomes the active one, with a new profile where it has none", async () => {
  const runs = (runningTitleName: string) => shell.ps5CheckRunningTitle.mockResolvedValueOnce({ ok: true, ps5Ip: "10.0.0.9", runningTitleName });
  // Capitals and a subtitle don't hinder the match with the profile that is there from the start.
  runs("DIABLO IV: A NEW SEASON");
  expect(await companion.checkPs5RunningTitleNow()).toMatchObject({ detected: true, profile: { id: "diablo4" }, autoCreatedNewProfile: false });
  runs("Sword Road!");
  // The id is made from the title, with an underscore in place of the space and of the exclamation
  // mark.
  expect(await companion.checkPs5RunningTitleNow()).toMatchObject({ profile: { id: "game_sword_road_" }, autoCreatedNewProfile: true });
  expect(manager.getState()).toMatchObject({ activeGameProfileId: "game_sword_road_", activeBotId: "ps5_gaming_copilot", ps5ConsoleIp: "10.0.0.9" });
  // The console answers but runs nothing, which counts as not detected.
  runs("");
  expect(await companion.checkPs5RunningTitleNow()).toMatchObject({ detected: false });
});

test("each game of a series has its own profile", async () => {
  const third = await companion.buildOrUpdateGameProfile({ gameTitle: "Diablo III" });
  const second = await companion.buildOrUpdateGameProfile({ gameTitle: "Diablo II" });
  // As plain text, the third title contains the second. Sharing a profile would make this set
  // smaller than 3.
  expect(new Set(["diablo4", third.id, second.id]).size).toBe(3);
  const city = await companion.buildOrUpdateGameProfile({ gameTitle: "Gold Rush Vice City" });
  // Figures and Roman numerals lead to the same profile, as do lower case and a part of a longer
  // title.
  for (const [gameTitle, id] of [["Diablo 4", "diablo4"], ["diablo 3", third.id], ["Diablo II", second.id], ["Vice City", city.id]] as const) {
    expect(await companion.buildOrUpdateGameProfile({ gameTitle })).toMatchObject({ id });
  }
  for (const { id, gameTitle } of [third, second]) {
    // Here the running title is longer than the profile's, so the match has to work in this
    // direction too, and still tell the two games apart.
    shell.ps5CheckRunningTitle.mockResolvedValueOnce({ ok: true, ps5Ip: "10.0.0.9", runningTitleName: `${gameTitle}: Gold` });
    expect(await companion.checkPs5RunningTitleNow()).toMatchObject({ profile: { id } });
  }
});

test("the console's game is followed for a bot that plays, until the owner chooses himself", async () => {
  const { id: other } = await companion.buildOrUpdateGameProfile({ gameTitle: "Sword Road" });
  const end = companion.startPs5AutoTitleWatcher(() => {});
  shell.ps5CheckRunningTitle.mockResolvedValue({ ok: true, ps5Ip: "10.0.0.9", runningTitleName: "Diablo IV" });
  // Exactly one interval of the watcher.
  await vi.advanceTimersByTimeAsync(5500);
  expect(companion.getActiveGameProfile().id).toBe("diablo4");
  await companion.selectGameProfile(other);
  // Two more looks at the same title. They must not undo what the owner has selected.
  await vi.advanceTimersByTimeAsync(11_000);
  expect(companion.getActiveGameProfile().id).toBe(other);
  await companion.setAutoSwitchGameProfiles(false);
  // Forgets the earlier calls, so that the last expectation counts only those made after following
  // was switched off.
  shell.ps5CheckRunningTitle.mockClear();
  await vi.advanceTimersByTimeAsync(11_000);
  expect(shell.ps5CheckRunningTitle).not.toHaveBeenCalled();
  end();
});

test("a console that got another address is found again", async () => {
  // Even without a running game, this first answer leaves its address in the state for the check
  // below.
  shell.ps5CheckRunningTitle.mockResolvedValueOnce({ ok: true, ps5Ip: "10.0.0.9", runningTitleName: "" });
  await companion.checkPs5RunningTitleNow();
  // The stored address no longer answers, and only the question to the whole network finds the
  // console.
  shell.ps5CheckRunningTitle.mockImplementation(async (address) =>
    address ? { ok: false, error: "No console answered." } : { ok: true, ps5Ip: "10.0.0.12", runningTitleName: "Diablo IV" });
  expect(await companion.checkPs5RunningTitleNow()).toMatchObject({ detected: true, titleName: "Diablo IV" });
});

test("what is written into the game's chat stays one line, and counts only when it was written", async () => {
  await companion.sendInstantTradeWhisper("@Bob", "hi\n/leave");
  // The line break becomes a space. Otherwise the second line could be taken as a command of its
  // own. The @ is dropped from the command, though the feed keeps it.
  expect(shell.gameSendInput).toHaveBeenCalledWith({ keys: [], whisperText: "/w Bob hi /leave" });
  shell.gameSendInput.mockResolvedValueOnce({ ok: false, error: "The play has ended." });
  expect(await companion.sendInstantTradeWhisper("Ann", "hi")).toEqual({ ok: false, message: "The play has ended." });
  // A single entry: the whisper to Ann failed and left none.
  expect(manager.getState().tradeActivityFeed.map(({ text }) => text)).toEqual(['Sent Instant Whisper to @Bob: "hi /leave"']);
});

test("a tapped tag brings its bot and game, and an unknown one those of the first", async () => {
  expect(await companion.triggerNfcTag("04:b8:22:1f")).toMatchObject({ ok: true, message: expect.stringContaining('Activated bot "ai_receptionist_closer".') });
  // Comes after a known tag that activated another bot, so the state below can only come from this
  // second tap.
  await companion.triggerNfcTag("unknown");
  expect(manager.getState()).toMatchObject({ activeBotId: "ps5_gaming_copilot", activeGameProfileId: "diablo4" });
});
