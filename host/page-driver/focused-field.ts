import { setTimeout as sleep } from "node:timers/promises";
import type { DevToolsSession } from "../browser/page-session.ts";
import { agentWorldName } from "./page-document.ts";

/** The field that the keys of a page go to. */
export interface FocusedField {
  /** Tells it from every other field of the page. */
  id: string;
  /** Who owns its document and each one around it, the outermost last. */
  origins: string[];
  /** Neither the page nor the browser's own memory shows what is typed there. */
  isPassword: boolean;
  length: number;
}

type FieldFacts = Omit<FocusedField, "id"> & { isField: boolean };

/** Runs in the agent's world of a document. */
const findFocus = `(() => {
  // An element named "activeElement" hides the document's own.
  let element = Reflect.get(Document.prototype, "activeElement", document);
  while (element?.shadowRoot?.activeElement) element = element.shadowRoot.activeElement;
  return element ?? document.documentElement;
})()`;

/** Runs in the page with the element as `this`. */
const readFacts = `function () {
  const { value, type } = this;
  const isInput = /^(?:input|textarea)$/.test(this.localName);
  return {
    isField: isInput ? !this.readOnly && !this.disabled : this.isContentEditable === true,
    origins: [self.origin, ...location.ancestorOrigins],
    isPassword: type === "password",
    length: (isInput ? value : this.textContent ?? "").length,
  };
}`;

const objectGroup = "focused-field";
/** A page with an open dialog answers nothing. */
const focusPatienceMs = 3000;

/** Null when the keys go nowhere. `frames` are the sessions of the page and of its frames of other sites. */
export async function findFocusedField(page: DevToolsSession, frames: Set<DevToolsSession>): Promise<FocusedField | null> {
  const tooLate = sleep(focusPatienceMs, "too late", { ref: false });
  const field = await Promise.race([followFocus(page, frames), tooLate]);
  if (typeof field === "string") throw new Error("The page does not tell which field is in use.");
  return field;
}

async function followFocus(page: DevToolsSession, frames: Set<DevToolsSession>): Promise<FocusedField | null> {
  let session = page;
  let frameId = await rootFrameOf(page);
  for (;;) {
    const { executionContextId: contextId } = await session.send("Page.createIsolatedWorld", { frameId, worldName: agentWorldName });
    const { result } = await session.send("Runtime.evaluate", { contextId, objectGroup, expression: findFocus });
    const { objectId } = result;
    if (!objectId) return null;
    const [{ node }, facts] = await Promise.all([
      session.send("DOM.describeNode", { objectId }),
      session.send("Runtime.callFunctionOn", { objectId, functionDeclaration: readFacts, returnByValue: true }),
    ]);
    session.send("Runtime.releaseObjectGroup", { objectGroup }).catch(() => {});
    // A document without a focus answers with its root, which names the document's own frame.
    if (!node.frameId || node.frameId === frameId) {
      const { isField, ...field } = facts.result.value as FieldFacts;
      return isField ? { ...field, id: `${session.sessionId} ${node.backendNodeId}` } : null;
    }
    frameId = node.frameId;
    session = (await findSession(frames, frameId)) ?? session;
  }
}

async function findSession(frames: Set<DevToolsSession>, frameId: string): Promise<DevToolsSession | undefined> {
  let found: DevToolsSession | undefined;
  await Promise.all([...frames].map(async (session) => {
    const root = await rootFrameOf(session).catch(() => "");
    if (root === frameId) found = session;
    // Its frame has gone.
    if (!root) frames.delete(session);
  }));
  return found;
}

async function rootFrameOf(session: DevToolsSession): Promise<string> {
  return (await session.send("Page.getFrameTree")).frameTree.frame.id;
}
