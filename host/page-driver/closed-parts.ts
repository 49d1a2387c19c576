import type { DevToolsSession } from "../browser/page-session.ts";
import { agentWorldName } from "./page-document.ts";

const bindingName = "daravorAskForRoots";

/** Pages can close parts of themselves to every script. Here the agent's world gets them all the same, unnoticed by the page. */
export function openClosedParts(session: DevToolsSession): void {
  session.on("Runtime.bindingCalled", ({ name, executionContextId }) => {
    if (name === bindingName) handOverRoots(session, executionContextId).catch(() => {});
  });
  session.send("Runtime.addBinding", { name: bindingName, executionContextName: agentWorldName }).catch(() => {});
}

async function handOverRoots(session: DevToolsSession, executionContextId: number): Promise<void> {
  const objectGroup = `closed-parts-${executionContextId}`;
  const asked = await session.send("Runtime.evaluate", { expression: "daravorAskedParts", contextId: executionContextId, objectGroup });
  const { objectId = "" } = asked.result;
  const { result: entries } = await session.send("Runtime.getProperties", { objectId, ownProperties: true });
  const elements = entries.flatMap(({ name, value }) => (/^\d+$/.test(name) && value?.objectId ? [value.objectId] : []));
  const findRoot = async (element: string) => {
    const { node } = await session.send("DOM.describeNode", { objectId: element });
    const root = node.shadowRoots?.find(({ shadowRootType }) => shadowRootType === "closed");
    if (!root) return [];
    const { object } = await session.send("DOM.resolveNode", { backendNodeId: root.backendNodeId, executionContextId, objectGroup });
    return [{ objectId: object.objectId }];
  };
  // The page may move an element into another document meanwhile. Whoever reads the page waits for the others.
  const roots = await Promise.all(elements.map((element) => findRoot(element).catch(() => [])));
  const functionDeclaration = "function (...roots) { daravorTakeRoots(roots); }";
  await session.send("Runtime.callFunctionOn", { executionContextId, functionDeclaration, arguments: roots.flat() });
  await session.send("Runtime.releaseObjectGroup", { objectGroup });
}
