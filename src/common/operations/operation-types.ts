import type { z } from "zod";

/**
 * How page and host talk.
 *
 * A family of operations is one interface in this folder. The host implements it, the page sees
 * its members on `getShellBridge()`, present only when the host offers them. Beside the interface
 * stands one schema per operation, with which the host checks what the page sent.
 *
 * Adding an operation: a member in the family's interface, its schema, its body in the host.
 */
export type ArgumentSchemas<Family> = {
  [Name in keyof Family]-?: Family[Name] extends (...args: infer Args) => Promise<unknown>
    ? z.ZodType<Args>
    : never;
};

/** What every operation that can fail answers. */
export type Outcome<Success = object> = ({ ok: true } & Success) | { ok: false; error: string };

/** Text messages from the page. */
export interface CallMessage {
  call: number;
  name: string;
  args: unknown[];
}

/** Text messages from the host. */
export type HostMessage =
  | { hello: HostOffer }
  | { reply: number; value?: unknown }
  | { reply: number; error: string }
  | { event: string; detail: unknown };

/** The first message on every connection. */
export interface HostOffer {
  operations: string[];
  events: string[];
}
