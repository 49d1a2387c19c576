import { randomBytes } from "node:crypto";
import type { IncomingMessage } from "node:http";
import { bridgeTokenHeader, mediaTokenParameter } from "#common/net/media-bridge.ts";
import { isSameSecret } from "../vault/same-secret.ts";

/** Prove that a request to the bridge comes from the page itself, and not from an address that something made up. */
export class BridgeTokens {
  readonly token = randomBytes(24).toString("base64url");
  readonly mediaReadToken = randomBytes(24).toString("base64url");

  mayAsk(request: IncomingMessage): boolean {
    return isSameSecret(String(request.headers[bridgeTokenHeader]), this.token);
  }

  mayRead(parameters: URLSearchParams): boolean {
    return isSameSecret(String(parameters.get(mediaTokenParameter)), this.mediaReadToken);
  }
}
