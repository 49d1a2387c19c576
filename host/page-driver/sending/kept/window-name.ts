import type { DevToolsSession } from "../../../browser/page-session.ts";
import { agentWorldName } from "../../page-document.ts";

const bindingName = "daravorTellName";
/** In the agent's world, where the page can't say anything else. */
const tellName = `if (top === self) ${bindingName}(name)`;

/** The name of a window outlives its page: one page can leave the next one a message there. */
export class WindowName {
  readonly #tell: (name: string) => void;
  #session: DevToolsSession | undefined;
  #contextId: number | undefined;
  #name = "";
  #isPressed = false;

  /** `tell` gets each name that a press has changed. */
  constructor(tell: (name: string) => void) {
    this.#tell = tell;
  }

  /** To be called for the page. */
  hear(session: DevToolsSession): void {
    this.#session = session;
    session.on("Runtime.bindingCalled", ({ name, payload, executionContextId }) => {
      if (name !== bindingName) return;
      this.#contextId = executionContextId;
      this.#turnTo(payload, this.#isPressed);
      this.#isPressed = false;
    });
    session.send("Runtime.addBinding", { name: bindingName, executionContextName: agentWorldName }).catch(() => {});
    session.send("Page.addScriptToEvaluateOnNewDocument", { source: tellName, worldName: agentWorldName, runImmediately: true }).catch(() => {});
  }

  /** To be called before a press. `isOfPress`: what has changed since the last one comes of that. */
  async beginPress(isOfPress: boolean): Promise<void> {
    const wasPressed = this.#isPressed && isOfPress;
    this.#isPressed = true;
    const answer = this.#contextId && (await this.#session?.send("Runtime.evaluate", { expression: "name", contextId: this.#contextId }).catch(() => null));
    if (answer) this.#turnTo(String(answer.result.value ?? ""), wasPressed);
  }

  #turnTo(name: string, isOfPress: boolean): void {
    if (name !== this.#name && isOfPress) this.#tell(name);
    this.#name = name;
  }
}
