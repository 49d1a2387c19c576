import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { DevToolsSession } from "./page-session.ts";
import closingsScript from "./socket-closings.js?raw";
import type { MessageGate, SentMessage } from "./socket-gate.ts";

/** For a script that calls it in a block of its own. */
export const holdClosings = closingsScript.replace("export default", "const holdClosings =");

const askedSchema = z.object({ id: z.number(), url: z.string(), body: z.string() });
const bindingName = `daravor${randomUUID().replaceAll("-", "")}`;

/** The worker's own script finds no trace of the way to the host. Its value is called with each answer. */
const guard = `{
  ${holdClosings}
  const tell = globalThis.${bindingName};
  delete globalThis.${bindingName};
  const { stringify } = JSON;
  const waiting = { __proto__: null };
  let lastId = 0;
  holdClosings((url, body, answer) => {
    waiting[++lastId] = answer;
    tell(stringify({ __proto__: null, id: lastId, url, body }));
  });
  (id, isAllowed) => {
    waiting[id](isAllowed);
    delete waiting[id];
  };
}`;

/** A connection that a page wants to end with words of its own. */
export function gateOfClosing(answer: (isAllowed: boolean) => void): MessageGate {
  return { isClosed: true, answer: async (_message, isAllowed) => answer(isAllowed) };
}

/** To be called for a worker before it begins. What it ends its connections with is judged like a message. */
export function holdWorkerClosings(worker: DevToolsSession, judge: (message: SentMessage, gate: MessageGate) => void): void {
  worker.send("Runtime.addBinding", { name: bindingName }).catch(() => {});
  const laying = worker.send("Runtime.evaluate", { expression: guard }).catch(() => undefined);
  worker.on("Runtime.bindingCalled", async ({ name, payload }) => {
    if (name !== bindingName) return;
    const { id, url, body } = askedSchema.parse(JSON.parse(payload));
    const objectId = (await laying)?.result.objectId ?? "";
    judge({ method: "SEND", url, body }, gateOfClosing((isAllowed) => {
      const functionDeclaration = "function (id, isAllowed) { this(id, isAllowed); }";
      worker.send("Runtime.callFunctionOn", { objectId, functionDeclaration, arguments: [{ value: id }, { value: isAllowed }] }).catch(() => {});
    }));
  });
}
