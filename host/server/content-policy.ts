import { playerOrigins } from "#common/net/player-origins.ts";

const ownMachine = "http://127.0.0.1:* http://localhost:* ws://127.0.0.1:* ws://localhost:*";

/**
 * What the page may load. A frame made with `srcdoc` or from a blob inherits this: a page that a model wrote,
 * with scripts in its text, has an address of its own that sends another policy.
 */
export function contentPolicy(scripts: string): string {
  return [
    "default-src 'self'",
    `script-src ${scripts}`,
    "worker-src 'self' blob:",
    "style-src 'self' 'unsafe-inline'",
    "font-src 'self' data:",
    "img-src 'self' blob: data: https:",
    "media-src 'self' blob: data: https:",
    // An app in a frame could take what it knows to any other site by going there.
    `frame-src 'self' blob: ${Object.values(playerOrigins).join(" ")}`,
    // Model providers, voices and model weights are fetched by the page itself.
    `connect-src 'self' blob: data: https: wss: ${ownMachine}`,
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'self'",
    "frame-ancestors 'self'",
  ].join("; ");
}
