import { setTimeout as wait } from "node:timers/promises";
import type { GameOperations, GamePicture, GameWindow } from "#common/operations/game-operations.ts";
import type { PageWindow } from "../operations/operation-family.ts";
import { ModelProcess } from "../speech/model-process.ts";
import type { GameAnswer, GameRequest, PlayedWindow } from "./game-process.ts";

type Play = Parameters<GameOperations["gameStartPlay"]>[0];
type Input = Parameters<GameOperations["gameSendInput"]>[0];

/** What the owner has allowed, until he or the silence of the page ends it. */
interface Session extends Play {
  page: PageWindow;
  played: PlayedWindow;
  hasBeenInFront: boolean;
  /** A text in the game's chat and the keys of a fight come one after the other. */
  lastInput: Promise<unknown>;
  forgetPage: () => void;
}

/** A page that hangs or is gone asks for nothing more. A playing one does every two seconds. */
const longestSilenceMs = 8000;
const idleMs = 60_000;
/** The owner has just agreed to a text in the studio, and goes back to his game. */
const longestWayBackMs = 30_000;

/** One session of play at a time. Its pictures and keys come from a program of their own, which a missing screen may end. */
export class GamePlay {
  readonly #process: ModelProcess<GameRequest, GameAnswer>;
  #session: Session | null = null;
  #silence: NodeJS.Timeout | undefined;
  #stops = 0;

  /** Takes the built program. */
  constructor(program: string) {
    this.#process = new ModelProcess({ program, purpose: "games", idleMs });
  }

  async listWindows(): Promise<(GameWindow & Pick<PlayedWindow, "processId">)[]> {
    return (await this.#process.ask({ do: "list" })) as Awaited<ReturnType<GamePlay["listWindows"]>>;
  }

  async start(page: PageWindow, play: Play): Promise<object> {
    this.stop();
    const stops = this.#stops;
    const { windowId } = play;
    const window = (await this.listWindows()).find(({ id }) => id === windowId);
    if (!window) throw new Error("The game's window is closed.");
    if (this.#stops !== stops) throw new Error("The play has ended.");
    const forgetPage = page.onClosed(() => this.#session?.page === page && this.stop());
    this.#session = { ...play, page, played: { windowId, processId: window.processId }, hasBeenInFront: false, lastInput: Promise.resolve(), forgetPage };
    this.#hear();
    return {};
  }

  async look(page: PageWindow): Promise<GamePicture> {
    const session = this.#sessionOf(page);
    return (await this.#ask(session, { do: "look", ...session.played })) as GamePicture;
  }

  /** Answers whether the game was in front to get the keys. */
  press(page: PageWindow, { keys, whisperText }: Input): Promise<boolean> {
    const session = this.#sessionOf(page);
    const work = session.lastInput.then(async () => {
      const isPressed = await this.#pressKeys(session, keys);
      if (whisperText) await this.#write(session, whisperText);
      return isPressed;
    });
    session.lastInput = work.catch(() => {});
    return work;
  }

  /** Of the keys that wait, none is pressed any more. */
  stop(): void {
    this.#stops++;
    clearTimeout(this.#silence);
    this.#session?.forgetPage();
    this.#session = null;
  }

  close(): void {
    this.stop();
    this.#process.close();
  }

  async #pressKeys(session: Session, keys: readonly string[]): Promise<boolean> {
    for (const key of keys) {
      if (!session.mayPressKeys) throw new Error("No keys are pressed in this game.");
      if (await this.#press(session, { key })) session.hasBeenInFront = true;
      else if (!session.hasBeenInFront) return false;
      else {
        session.mayPressKeys = false;
        throw new Error("Another window came to the front.");
      }
    }
    return true;
  }

  async #write(session: Session, text: string): Promise<void> {
    const latest = performance.now() + longestWayBackMs;
    while (!(await this.#ask(session, { do: "isInFront", ...session.played }))) {
      if (performance.now() > latest) throw new Error("The game didn't come to the front, so nothing was written.");
      await wait(300);
    }
    for (const what of [{ key: "{ENTER}" }, ...[...text].map((character) => ({ character })), { key: "{ENTER}" }]) {
      if (!(await this.#press(session, what))) throw new Error("Another window came to the front before the text was sent.");
    }
  }

  async #press(session: Session, what: { key: string } | { character: string }): Promise<boolean> {
    return (await this.#ask(session, { do: "press", ...session.played, ...what })) === "pressed";
  }

  #ask(session: Session, request: GameRequest): Promise<GameAnswer> {
    if (this.#session !== session) throw new Error("The play has ended.");
    return this.#process.ask(request);
  }

  #sessionOf(page: PageWindow): Session {
    if (this.#session?.page !== page) throw new Error("The play has ended.");
    this.#hear();
    return this.#session;
  }

  #hear(): void {
    clearTimeout(this.#silence);
    this.#silence = setTimeout(() => this.stop(), longestSilenceMs).unref();
  }
}
