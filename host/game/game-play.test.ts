/*
 * Tests the rules of a play session against a small real child process that stands for the screen.
 * Two files in a temporary folder carry the state: "front" says which window is in front, and
 * "pressed" collects what was pressed. Each test gets its own folder and its own GamePlay.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { PageWindow } from "../operations/operation-family.ts";
import { GamePlay } from "./game-play.ts";

/** Stands for the program that sees the screen: a file says what is in front, another one notes what is pressed. */
const program = `
  const { appendFileSync, readFileSync } = require("node:fs");
  const { join } = require("node:path");
  // Once the game is closed, another program's window can get its number.
  const isInFront = ({ processId }) => processId === 42 && readFileSync(join(__dirname, "front"), "utf8") === "game";
  const answers = {
    list: () => [{ id: 7, processId: 42, title: "Arena" }],
    look: () => ({ sourceName: "Arena" }),
    isInFront,
    press({ key, character, ...window }) {
      if (!isInFront(window)) return "behind";
      appendFileSync(join(__dirname, "pressed"), key ?? character);
      return "pressed";
    },
  };
  process.once("disconnect", () => process.exit());
  process.on("message", ({ id, request }) => process.send({ id, answer: answers[request.do](request) }));
`;
/**
 * onClosed returns a function because stop calls it to forget the page.
 */
const pages = ["1", "2"].map((id) => ({ id, onClosed: vi.fn(() => () => {}) }) as unknown as PageWindow) as [PageWindow, PageWindow];
const [page, otherPage] = pages;
let folder: string;
let play: GamePlay;

const bringToFront = (window: "game" | "notes") => writeFileSync(join(folder, "front"), window);
const pressed = () => readFileSync(join(folder, "pressed"), "utf8");

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "game-"));
  writeFileSync(join(folder, "program.cjs"), program);
  writeFileSync(join(folder, "pressed"), "");
  bringToFront("notes");
  play = new GamePlay(join(folder, "program.cjs"));
});

afterEach(() => {
  play.close();
  vi.useRealTimers();
  rmSync(folder, { recursive: true });
});

test("keys reach the game alone, and end for good once it leaves the front", async () => {
  await play.start(page, { windowId: 7, mayPressKeys: true });
  // The game hasn't been in front yet, so this is no error: nothing is pressed, and keys stay
  // allowed.
  expect(await play.press(page, { keys: ["4"] })).toBe(false);
  bringToFront("game");
  expect(await play.press(page, { keys: ["4", "w"] })).toBe(true);
  bringToFront("notes");
  await expect(play.press(page, { keys: ["1"] })).rejects.toThrow("Another window came to the front.");
  bringToFront("game");
  // Coming back to the front doesn't help: the session has lost its permission, and only a new
  // start gives it again.
  await expect(play.press(page, { keys: ["1"] })).rejects.toThrow("No keys");
  expect(pressed()).toBe("4w");
});

test("a text waits for the game, also where no keys are allowed", async () => {
  await play.start(page, { windowId: 7, mayPressKeys: false });
  await expect(play.press(page, { keys: ["4"] })).rejects.toThrow("No keys");
  const written = play.press(page, { keys: [], whisperText: "/w Bob" });
  // Longer than the 300 ms between two looks at the front, so the text has had the chance to go
  // out too early.
  await wait(400);
  expect(pressed()).toBe("");
  bringToFront("game");
  await written;
  // The first ENTER opens the chat and the last one sends the text. The ban on keys doesn't touch
  // this path.
  expect(pressed()).toBe("{ENTER}/w Bob{ENTER}");
});

test("only the page that the owner plays in sees and presses anything, and nobody after a stop", async () => {
  await play.start(page, { windowId: 7, mayPressKeys: true });
  await expect(play.look(otherPage)).rejects.toThrow("ended");
  bringToFront("game");
  // Keys go out one by one, each after the answer to the one before, so the stop below falls
  // between two of them.
  const waiting = play.press(page, { keys: Array<string>(500).fill("4") });
  await expect.poll(() => pressed().length).toBeGreaterThan(0);
  play.stop();
  await expect(waiting).rejects.toThrow("ended");
  expect(pressed().length).toBeLessThan(500);
  await expect(play.look(page)).rejects.toThrow("ended");

  // The stop comes while start still waits for the list of windows. Start compares the number of
  // stops before and after, and so doesn't begin a session that was already ended.
  const starting = play.start(page, { windowId: 7, mayPressKeys: true });
  play.stop();
  await expect(starting).rejects.toThrow("ended");
});

test("a page that hangs or closes has played", async () => {
  await play.listWindows();
  // Only these two are faked, since the talk with the child process needs the rest to run as
  // usual.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  await play.start(page, { windowId: 7, mayPressKeys: true });
  // Within the 8000 ms of allowed silence. The look that follows starts the count anew, so the
  // session outlives the first 8 seconds and ends only after 8000 ms more.
  vi.advanceTimersByTime(7000);
  await play.look(page);
  vi.advanceTimersByTime(8000);
  await expect(play.look(page)).rejects.toThrow("ended");

  await play.start(page, { windowId: 7, mayPressKeys: true });
  // Calls the listener that the latest start gave to the page, as if the page had closed.
  vi.mocked(page.onClosed).mock.lastCall?.[0]();
  await expect(play.look(page)).rejects.toThrow("ended");
});
