import type { DevToolsSession } from "../browser/page-session.ts";
import { agentWorldName } from "./page-document.ts";

const bindingName = "daravorPressed";
/** What the page tells of an input comes another way than the browser's answer to it. */
const afterglowMs = 300;

/** Tells that somebody has pressed something, and not what. The page can't make such events. */
const tellPresses = `if (globalThis.daravorHeardDocument !== document) {
  globalThis.daravorHeardDocument = document;
  const hear = (event) => event.isTrusted && ${bindingName}("");
  const listen = () => ["mousedown", "keydown", "drop", "paste"].forEach((type) => addEventListener(type, hear, { capture: true, passive: true }));
  listen();
  // A page that writes itself anew with document.open() takes all listeners away.
  new MutationObserver(listen).observe(document, { childList: true });
}`;

/** In a browser window of his own, the owner doesn't work through the host. Tells his presses there from those that the host has made. */
export class OwnersHand {
  readonly #onPress: () => void;
  #underWay = 0;
  #lastPressAt = 0;
  #lastAnswerAt = -Infinity;

  constructor(onPress: () => void) {
    this.#onPress = onPress;
  }

  /** By the clock; 0 for never. */
  get lastPressAt(): number {
    return this.#lastPressAt;
  }

  /** To be called for the page and each of its frames. */
  hear(frame: DevToolsSession): void {
    frame.on("Runtime.bindingCalled", ({ name }) => {
      if (name !== bindingName || this.#isHosts) return;
      this.#lastPressAt = Date.now();
      this.#onPress();
    });
    const steps = [
      frame.send("Runtime.addBinding", { name: bindingName, executionContextName: agentWorldName }),
      frame.send("Page.addScriptToEvaluateOnNewDocument", { source: tellPresses, worldName: agentWorldName, runImmediately: true }),
    ];
    for (const step of steps) step.catch(() => {});
  }

  /** The same session, for all input of the host. */
  exceptFor(session: DevToolsSession): DevToolsSession {
    return {
      sessionId: session.sessionId,
      on: (event, listener) => session.on(event, listener),
      send: (method, ...params) => {
        const answer = session.send(method, ...params);
        if (method.startsWith("Input.")) this.#note(answer);
        return answer;
      },
    };
  }

  /** A page that is busy may take an input long after it was made, and must not pass that off as the owner's. */
  get #isHosts(): boolean {
    return this.#underWay > 0 || performance.now() - this.#lastAnswerAt < afterglowMs;
  }

  #note(answer: Promise<unknown>): void {
    this.#underWay++;
    const end = () => {
      this.#underWay--;
      this.#lastAnswerAt = performance.now();
    };
    answer.then(end, end);
  }
}
