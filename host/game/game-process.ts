import { setTimeout as wait } from "node:timers/promises";
import { Window } from "node-screenshots";
import type { GamePicture, GameWindow } from "#common/operations/game-operations.ts";
import { answerHost } from "../speech/answer-host.ts";
import { findBossBar, findHazard, type Bar } from "./read-picture.ts";

/** Another program's window can get the number of one that is closed. */
export interface PlayedWindow {
  windowId: number;
  processId: number;
}

/** What the host asks of the program that sees the screen and presses keys. */
export type GameRequest =
  | { do: "list" }
  | ({ do: "look" | "isInFront" } & PlayedWindow)
  | KeyRequest;
/** A "key" is held as a hand would hold it, a "character" is part of a text. */
export type KeyRequest = { do: "press" } & PlayedWindow & ({ key: string } | { character: string });
export type GameAnswer = (GameWindow & Pick<PlayedWindow, "processId">)[] | GamePicture | "pressed" | "behind" | boolean;

/** Games look at the keyboard once a picture. */
const holdMs = 45;
/** Keyboards of other systems are told the character itself. */
const needsShift = process.platform === "linux" ? /[!@#$%^&*()_+{}|:"<>?~]/ : null;
let bar: { windowId: number; seen: Bar | null } = { windowId: 0, seen: null };

answerHost(async (request: GameRequest): Promise<GameAnswer> => {
  if (request.do === "list") return ownersWindows().map((window) => ({ id: window.id(), processId: window.pid(), title: window.title() }));
  const window = ownersWindows().find((candidate) => candidate.id() === request.windowId && candidate.pid() === request.processId);
  if (!window) throw new Error("The game's window is closed.");
  if (request.do === "press") return press(window, request);
  return request.do === "look" ? look(window) : window.isFocused();
});

function ownersWindows(): Window[] {
  try {
    return Window.all().filter((window) => window.title().trim() !== "");
  } catch (cause) {
    throw new Error("The studio sees no screen on this computer. It can only play along where the game's window is.", { cause });
  }
}

async function look(window: Window): Promise<GamePicture> {
  const image = await window.captureImage();
  const picture = { width: image.width, height: image.height, points: await image.toRaw() };
  const windowId = window.id();
  bar = { windowId, seen: findBossBar(picture, bar.windowId === windowId ? bar.seen : null) };
  const hazard = findHazard(picture);
  return {
    dataUrl: `data:image/jpeg;base64,${(await image.toJpeg()).toString("base64")}`,
    sourceName: window.title(),
    ...(bar.seen && { estimatedBossHpPercent: Math.round((bar.seen.filled / bar.seen.full) * 1000) / 10 }),
    hazardDetected: hazard !== null,
    ...hazard,
  };
}

/** Keys go to whatever is in front, so nothing may come between the look at that and the key. */
async function press(window: Window, request: KeyRequest): Promise<"pressed" | "behind"> {
  // Without a screen this package ends the process. Here a window has been found on one.
  const { Key, providerRegistry } = await import("@nut-tree-fork/nut-js");
  const keyboard = providerRegistry.getKeyboard();
  if ("character" in request) {
    const { character } = request;
    const isShifted = needsShift?.test(character) ?? false;
    if (!window.isFocused()) return "behind";
    if (isShifted) void keyboard.pressKey(Key.LeftShift);
    void keyboard.type(character);
    if (isShifted) await keyboard.releaseKey(Key.LeftShift);
    return "pressed";
  }
  const named = { "{UP}": Key.Up, "{DOWN}": Key.Down, "{LEFT}": Key.Left, "{RIGHT}": Key.Right, "{ENTER}": Key.Return, " ": Key.Space };
  const name = /\d/.test(request.key) ? `Num${request.key}` : request.key.toUpperCase();
  const key = named[request.key as keyof typeof named] ?? Key[name as keyof typeof Key];
  if (!window.isFocused()) return "behind";
  void keyboard.pressKey(key);
  await wait(holdMs);
  await keyboard.releaseKey(key);
  return "pressed";
}
