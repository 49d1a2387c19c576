import { setTimeout as sleep } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import type { DevToolsSession } from "../../../browser/page-session.ts";
import { pressEvents } from "../../hits-control.ts";

type Listener = Protocol.DOMDebugger.EventListener;

/** Where the code of a listener stands, as `placeIn` counts. */
interface Code {
  scriptId: string;
  from: number;
  to: number;
}

const objectGroup = "page-listeners";
/** A page that shows a dialog doesn't answer. */
const patienceMs = 300;
/** The document itself, its root, and its body. */
const topLevels = 3;
const allLevels = -1;

/**
 * What hears each press in a page, wherever that goes. A press of the agent may leave its deed to it, as "Undo" is often offered until somebody presses anything
 * else. What was there before tells nothing: most programs hear all presses so.
 */
export class PageListeners {
  readonly #session: DevToolsSession | undefined;
  /** Their code, as it was before the agent's first press. */
  #before: ReadonlySet<string> | undefined;
  #left: readonly Code[] = [];

  constructor(session: DevToolsSession | undefined) {
    this.#session = session;
  }

  /** To be called before each press of the agent. */
  async begin(): Promise<void> {
    this.#left = [];
    if (this.#before) return;
    const listeners = await this.#read(topLevels);
    this.#before = listeners && new Set(listeners.map(nameOf));
    this.#releaseRead();
  }

  /** To be called before the owner's first press after that. */
  async findLeft(): Promise<void> {
    const before = this.#before;
    const now = before && (await this.#read(topLevels));
    const added = now?.filter((listener) => !before?.has(nameOf(listener))) ?? [];
    if (added.length === 0) return;
    // Some programs lay the same code around whatever listens, his own button as well.
    const all = (await this.#read(allLevels))?.map(nameOf);
    const isShared = (name: string) => !all || all.filter((other) => other === name).length > added.filter((other) => nameOf(other) === name).length;
    const left = added.filter((listener) => !isShared(nameOf(listener)));
    this.#left = (await Promise.all(left.map((listener) => this.#codeOf(listener)))).flatMap((code) => code ?? []);
  }

  /** To be called when the page is another one, or what it hears may be the owner's own. */
  forget(): void {
    this.#before = undefined;
    this.#releaseRead();
  }

  /** To be called as he writes something: then it may be that which is saved as he presses elsewhere. */
  forgetLeft(): void {
    this.#left = [];
  }

  /** Whether one of those that the agent's presses have left has begun something. */
  haveBegun(frame: Protocol.Runtime.CallFrame | undefined): boolean {
    const place = frame ? placeIn(frame.lineNumber, frame.columnNumber) : NaN;
    return this.#left.some(({ scriptId, from, to }) => scriptId === frame?.scriptId && place >= from && place <= to);
  }

  #releaseRead(): void {
    this.#session?.send("Runtime.releaseObjectGroup", { objectGroup }).catch(() => {});
  }

  async #read(depth: number): Promise<Listener[] | undefined> {
    const lists = ["window", "document"].map(async (expression) => {
      const { result: { objectId } } = (await this.#session?.send("Runtime.evaluate", { expression, objectGroup })) ?? { result: {} };
      return objectId ? ((await this.#session?.send("DOMDebugger.getEventListeners", { objectId, depth }))?.listeners ?? []) : [];
    });
    const read = Promise.all(lists).then((found) => found.flat().filter(({ type }) => pressEvents.test(type)), () => undefined);
    return Promise.race([read, sleep(patienceMs, undefined, { ref: false })]);
  }

  async #codeOf({ handler, scriptId, lineNumber, columnNumber }: Listener): Promise<Code | null> {
    if (!handler?.objectId) return null;
    const answer = await this.#session?.send("Runtime.callFunctionOn", { objectId: handler.objectId, functionDeclaration: "function () { return String(this); }", returnByValue: true }).catch(() => null);
    // Its place is that of its parameters.
    const lines = String(answer?.result.value ?? "").replace(/^(?:async\s+)?function\b[^(]*/, "").split("\n");
    const lastColumn = (lines.length > 1 ? 0 : columnNumber) + (lines.at(-1)?.length ?? 0);
    return { scriptId, from: placeIn(lineNumber, columnNumber), to: placeIn(lineNumber + lines.length - 1, lastColumn) };
  }
}

/** Many a program stands in one long line. */
function placeIn(line: number, column: number): number {
  return line * 1e9 + column;
}

function nameOf({ scriptId, lineNumber, columnNumber }: Listener): string {
  return [scriptId, lineNumber, columnNumber].join(" ");
}
