/*
 * Runs a handler as an HTTP server that just this machine can reach, and reads request bodies for
 * such handlers. Callers learn the port from the result and must call close when done.
 */
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";

export type Handler = (request: IncomingMessage, response: ServerResponse) => Promise<void> | void;

export interface RunningServer {
  port: number;
  close(): Promise<void>;
}

/** A server on a free port of this machine. A handler that fails answers 500 with the reason. */
export async function serve(handler: Handler): Promise<RunningServer> {
  const server = createServer(async (request, response) => {
    try {
      await handler(request, response);
    } catch (error) {
      // Headers can't be sent twice; if the handler had begun its answer, the reason is just added
      // to the end.
      if (!response.headersSent) response.writeHead(500, { "Content-Type": "text/plain" });
      response.end(String(error));
    }
  });
  // Port 0 lets the system choose, so the port is known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  return {
    port: (server.address() as AddressInfo).port,
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve());
        // close waits for open connections, and one that is kept alive would hold it up; ending
        // them lets the promise resolve.
        server.closeAllConnections();
      }),
  };
}

export async function readBody(request: IncomingMessage): Promise<string> {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk as Buffer);
  // Joined before decoding, so a character split between two chunks stays whole.
  return Buffer.concat(chunks).toString();
}
