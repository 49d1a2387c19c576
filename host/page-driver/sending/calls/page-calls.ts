import { randomUUID } from "node:crypto";
import { z } from "zod";
import { isIpAddress } from "#common/net/address.ts";
import type { DevToolsSession } from "../../../browser/page-session.ts";
import { holdClosings } from "../../../browser/socket-closings.ts";
import type { SentMessage } from "../../../browser/socket-gate.ts";
import { agentWorldName } from "../../page-document.ts";
import guardCalls from "./page-calls.js?raw";

/** What a page wants to tell another browser without any server, "GET" for a worker that the browser itself fetches, or "SEND" for the words with which it ends a connection. */
export type SentByCall = SentMessage | {
  method: "CALL" | "GET";
  /** The server that is to find the other one, or the worker's address. */
  url: string;
  body: string;
};

/**
 * "call": it looks for a way to the other one, "message": it sends something there, "worker": it has the browser fetch one for its whole site,
 * "closing": it ends a connection to its server.
 */
const askedSchema = z.object({ id: z.number(), kind: z.enum(["call", "message", "worker", "closing"]), server: z.string(), text: z.string() });

const bindingName = "daravorAskToCall";
const sign = `daravor-${randomUUID()}`;

/** Only the agent's world can reach the host, and the page can't reach that world. */
const passOn = `if (globalThis.daravorCallsOf !== document) {
  globalThis.daravorCallsOf = document;
  addEventListener("${sign}", ({ detail }) => ${bindingName}(detail));
  globalThis.daravorAnswerCall = (id, detail) => void dispatchEvent(new CustomEvent("${sign}" + id, { detail }));
}`;

type JudgeCall = (sent: SentByCall, answer: (isAllowed: boolean) => void) => void;

const guard = `{ ${holdClosings} ${guardCalls.replace("daravor-sign", sign)} }`;

/** To be called for the page and its frames. Calls go past every gate of the browser. `judge` answers what may leave. */
export function holdCalls(session: DevToolsSession, judge: JudgeCall): void {
  hearCalls(session, judge);
  session.send("Page.addScriptToEvaluateOnNewDocument", { source: guard, runImmediately: true }).catch(() => {});
}

/**
 * The same where the documents are to be as they came until somebody presses something in them. Gives back what is to be called before that. What
 * a page has put by before, it can still call.
 */
export function holdCallsLater(session: DevToolsSession, judge: JudgeCall): () => Promise<unknown> {
  const open = new Set<string>();
  session.on("Runtime.executionContextCreated", ({ context }) => {
    if ((context.auxData as { isDefault: boolean }).isDefault) open.add(context.uniqueId);
  });
  session.on("Runtime.executionContextDestroyed", (gone) => void open.delete(gone.executionContextUniqueId));
  session.on("Runtime.executionContextsCleared", () => open.clear());
  hearCalls(session, judge);
  return () => {
    const documents = [...open];
    open.clear();
    return Promise.all(documents.map((uniqueContextId) => session.send("Runtime.evaluate", { expression: guard, uniqueContextId }).catch(() => {})));
  };
}

function hearCalls(session: DevToolsSession, judge: JudgeCall): void {
  session.on("Runtime.bindingCalled", ({ name, payload, executionContextId: contextId }) => {
    if (name !== bindingName) return;
    const { id, kind, server, text } = askedSchema.parse(JSON.parse(payload));
    judge(sentBy(kind, server, text), (isAllowed) => {
      session.send("Runtime.evaluate", { expression: `daravorAnswerCall(${id}, ${isAllowed})`, contextId }).catch(() => {});
    });
  });
  const steps = [
    session.send("Runtime.addBinding", { name: bindingName, executionContextName: agentWorldName }),
    session.send("Page.addScriptToEvaluateOnNewDocument", { source: passOn, worldName: agentWorldName, runImmediately: true }),
  ];
  for (const step of steps) step.catch(() => {});
}

function sentBy(kind: z.infer<typeof askedSchema>["kind"], server: string, text: string): SentByCall {
  if (kind === "worker") return { method: "GET", url: server, body: "" };
  if (kind === "closing") return { method: "SEND", url: server, body: text };
  const body = kind === "message" ? text : ["Opens a call to another browser.", ...describeCall(server, text)].join("\n");
  return { method: "CALL", url: addressesIn(server)[0] ?? "webrtc:another-browser", body };
}

function addressesIn(server: string): string[] {
  return server.match(/\b(?:stuns?|turns?):[^"\s]+/gi) ?? [];
}

/** All names that are looked up for it: each could tell something. The many numbers that the two exchange need no look of their own. */
function describeCall(server: string, text: string): string[] {
  const places = [...text.matchAll(/candidate:\S+ \d+ \S+ \d+ (\S+)/g)].map(([, place = ""]) => place);
  return [...new Set([...addressesIn(server), ...places.filter((place) => !isIpAddress(place) && !place.endsWith(".local"))])];
}
