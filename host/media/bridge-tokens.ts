import { randomBytes, timingSafeEqual } from "node:crypto";
import type { IncomingMessage } from "node:http";
import { bridgeTokenHeader, mediaTokenParameter } from "#common/net/media-bridge.ts";

/** Prove that a request to the bridge comes from the page itself, and not from an address that something made up. */
export class BridgeTokens {
  readonly token = randomBytes(24).toString("base64url");
  readonly mediaReadToken = randomBytes(24).toString("base64url");

  mayAsk(request: IncomingMessage): boolean {
    return isSame(request.headers[bridgeTokenHeader], this.token);
  }

  mayRead(parameters: URLSearchParams): boolean {
    return isSame(parameters.get(mediaTokenParameter), this.mediaReadToken);
  }
}

function isSame(given: unknown, token: string): boolean {
  const [one, other] = [Buffer.from(String(given)), Buffer.from(token)];
  return one.length === other.length && timingSafeEqual(one, other);
}
