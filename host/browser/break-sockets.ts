import type { DevToolsSession } from "./page-session.ts";

const objectGroup = "sockets that break";
/** No file has this name. */
const missingFile = "/dev/null/missing";

const sendFile = `function (field) {
  for (const socket of this) if (socket.readyState === WebSocket.OPEN) WebSocket.prototype.send.call(socket, field.files[0]);
}`;

/**
 * What waits in a socket is gone only with its connection. Closed, it would send all that first, but the browser breaks it off at once when a file is to
 * follow that can't be read. To the page this is a lost connection: most open another by themselves. Fails in workers, which have no such files.
 */
export async function breakSockets(session: DevToolsSession): Promise<void> {
  const make = async (expression: string) => {
    const { result, exceptionDetails } = await session.send("Runtime.evaluate", { expression, objectGroup });
    if (exceptionDetails || !result.objectId) throw new Error(exceptionDetails?.text ?? "The page has no such object.");
    return result.objectId;
  };
  try {
    const field = await make(`Object.assign(document.createElement("input"), { type: "file" })`);
    await session.send("DOM.setFileInputFiles", { objectId: field, files: [missingFile] });
    const { objects } = await session.send("Runtime.queryObjects", { prototypeObjectId: await make("WebSocket.prototype"), objectGroup });
    await session.send("Runtime.callFunctionOn", { objectId: objects.objectId ?? "", functionDeclaration: sendFile, arguments: [{ objectId: field }] });
  } finally {
    await session.send("Runtime.releaseObjectGroup", { objectGroup }).catch(() => {});
  }
}
