import { setTimeout as sleep } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import { pageLeftError, type ScriptReply } from "#common/operations/docked-view-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import type { DevToolsSession } from "../browser/page-session.ts";
import type { PageDocument } from "./page-document.ts";
import type { PageHands } from "./page-hands.ts";

type ScriptRequest = Parameters<PageHands["runScript"]>[0];

/** Undefined for the context when there is none to run in. */
type ScriptPlace = Pick<PageDocument, "contextOf" | "isDialogOpen" | "isHeldUp">;

const defaultTimeoutMs = 30_000;
/** A page that is merely busy with work of its own would break in the middle of it: large ones take long on a slow computer. */
const busyPagePatienceMs = 15_000;

/** Runs in the page with the script's value as `this`. */
const valueToJson = `function () {
  return JSON.stringify(this, (key, value) => {
    if (value instanceof Node) throw new TypeError("The script gave a page element. Return its text or attributes instead.");
    return value;
  });
}`;

/** Over all pages: a frame may share the session of the page around it. */
let lastGroup = 0;

/** Runs the agent's scripts in one page and tells exactly what they gave. */
export class PageScripts {
  readonly #session: DevToolsSession;
  readonly #document: ScriptPlace;

  constructor(session: DevToolsSession, document: ScriptPlace) {
    this.#session = session;
    this.#document = document;
  }

  async run(request: ScriptRequest): Promise<ScriptReply> {
    const { timeoutMs = defaultTimeoutMs } = request;
    const deadline = performance.now() + timeoutMs;
    const timer = new AbortController();
    const reply = await Promise.race([
      this.#evaluate(request, deadline),
      sleep(timeoutMs, undefined, { signal: timer.signal }).catch(() => undefined),
    ]);
    timer.abort();
    if (reply) return reply;
    if (this.#document.isDialogOpen) {
      return { ok: false, error: "The page shows a dialog and runs no script until it is answered.", timedOut: true };
    }
    void this.#endHangingScript();
    return { ok: false, error: `Page script execution timed out after ${timeoutMs}ms`, timedOut: true };
  }

  /** Answers nothing when the time is over. */
  async #evaluate(request: ScriptRequest, deadline: number): Promise<ScriptReply | undefined> {
    const objectGroup = `script-${++lastGroup}`;
    for (;;) {
      const uniqueContextId = await this.#document.contextOf(request.world, deadline);
      if (!uniqueContextId) return undefined;
      try {
        const answer = await this.#session.send("Runtime.evaluate", {
          expression: request.script, uniqueContextId, objectGroup, awaitPromise: true, silent: true,
          userGesture: request.hasUserGesture ?? false,
          // Ends endless loops, but only those before the script's first pause.
          timeout: Math.max(1, deadline - performance.now()),
        });
        const reply = await this.#readAnswer(answer, objectGroup);
        if (answer.result.objectId) this.#session.send("Runtime.releaseObjectGroup", { objectGroup }).catch(() => {});
        return reply;
      } catch (error) {
        if (performance.now() >= deadline) return undefined;
        const reason = reasonOf(error);
        // The document was replaced before the script began: it can still run in the new one.
        if (reason !== "uniqueContextId not found") return { ok: false, error: explainFailure(reason) };
      }
    }
  }

  async #readAnswer(answer: Protocol.Runtime.EvaluateResponse, objectGroup: string): Promise<ScriptReply> {
    const { result, exceptionDetails } = answer;
    if (exceptionDetails) return { ok: false, error: describeError(exceptionDetails.exception ?? result) };
    if (result.type === "undefined") return { ok: true };
    if (result.subtype === "error") return { ok: false, error: describeError(result) };
    if (result.type === "function" || result.type === "symbol") {
      return { ok: false, error: `The script gave a ${result.type}. Return text, numbers, lists or plain objects instead.` };
    }
    if (result.unserializableValue === "-0") return { ok: true, result: 0 };
    // Numbers that JSON doesn't know, such as NaN, are given as their text.
    if (!result.objectId) return { ok: true, result: result.unserializableValue ?? result.value };

    const { objectId } = result;
    const json = await this.#session.send("Runtime.callFunctionOn", { objectId, objectGroup, functionDeclaration: valueToJson });
    if (json.exceptionDetails) return { ok: false, error: describeError(json.exceptionDetails.exception ?? json.result) };
    const text: unknown = json.result.value;
    return typeof text === "string" ? { ok: true, result: JSON.parse(text) } : { ok: true };
  }

  /** A loop that began after a pause would keep the page busy for ever. */
  async #endHangingScript(): Promise<void> {
    const answer = this.#session.send("Runtime.evaluate", { expression: "0" }).catch(() => "gone");
    const isHanging = !(await Promise.race([answer, sleep(busyPagePatienceMs)]));
    if (isHanging && !this.#document.isHeldUp) await this.#session.send("Runtime.terminateExecution").catch(() => {});
  }
}

function describeError({ description, value }: Protocol.Runtime.RemoteObject): string {
  return description?.split("\n    at ")[0] ?? String(value);
}

function explainFailure(reason: string): string {
  const hasLeft = /navigated or closed|context was destroyed|Cannot find context|Could not find object/.test(reason);
  return hasLeft ? pageLeftError : reason;
}
