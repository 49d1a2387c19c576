import type { IncomingMessage, ServerResponse } from "node:http";
import type { Duplex } from "node:stream";
import { hostSocketMetaName } from "#common/operations/host-socket.ts";

/** Where the page comes from: the built files, or Vite while somebody works on it. */
export interface PageSource {
  readonly scriptPolicy: string;
  serve(path: string, request: IncomingMessage, response: ServerResponse): Promise<void>;
  /** The same page for a device that comes over the network: without the host. Missing where its files aren't for others. */
  serveToDevice?(path: string, request: IncomingMessage, response: ServerResponse): Promise<void>;
  /** Takes a socket that isn't the studio's own. */
  upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void;
  close(): Promise<void>;
}

/** Tells the page that there is a host. The same page runs without one where this is missing. */
export function withHostSocket(html: string): string {
  return html.replace("</head>", `<meta name="${hostSocketMetaName}" content="${socketPath}" /></head>`);
}

export const socketPath = "/socket";
