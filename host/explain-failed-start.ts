import { homeHost } from "./server/request-origin.ts";
import { serverName } from "./server/studio-server.ts";

/** One line that tells the owner what to do. */
export async function explainFailedStart(error: unknown, port: number): Promise<string> {
  const address = `http://${homeHost}:${port}/`;
  if (await isStudio(address)) return `The studio already runs. Open ${address} in the browser in which you use it.`;
  const { code, message } = error as NodeJS.ErrnoException;
  if (code === "EADDRINUSE") return `Another program uses port ${port}. End it, or choose another port with DARAVOR_PORT.`;
  if (code === "ERR_SOCKET_BAD_PORT") return "DARAVOR_PORT must be a number from 1 to 65535.";
  return message;
}

/** On a busy computer, the other studio may take its time. */
const busyMs = 5000;

async function isStudio(address: string): Promise<boolean> {
  try {
    const response = await fetch(address, { signal: AbortSignal.timeout(busyMs) });
    return response.headers.get("server") === serverName;
  } catch {
    return false;
  }
}
