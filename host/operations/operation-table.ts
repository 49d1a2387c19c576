import { operationArguments } from "#common/operations/operation-arguments.ts";
import type { CallMessage, HostMessage } from "#common/operations/operation-types.ts";
import type { OperationFamily, PageWindow } from "./operation-family.ts";

type AnyOperation = (...args: unknown[]) => Promise<unknown>;

/** All operations one window may call, and the only way from a socket message to them. */
export class OperationTable {
  readonly #operations = new Map<string, AnyOperation>();

  constructor(families: readonly OperationFamily[], window: PageWindow) {
    for (const family of families) {
      for (const [name, operation] of Object.entries(family(window))) {
        if (this.#operations.has(name)) throw new Error(`Two families offer the operation ${name}.`);
        if (!operationArguments.has(name)) throw new Error(`The operation ${name} has no schema for its arguments.`);
        this.#operations.set(name, operation as AnyOperation);
      }
    }
  }

  get names(): string[] {
    return [...this.#operations.keys()];
  }

  /** Answers the reply to send, or null for a message that is no call at all. */
  async answer(text: string): Promise<HostMessage | null> {
    const message = readCall(text);
    if (!message) return null;
    const operation = this.#operations.get(message.name);
    if (!operation) return { reply: message.call, error: `The host has no operation "${message.name}".` };
    const args = operationArguments.get(message.name)?.safeParse(message.args);
    if (!args?.success) {
      return { reply: message.call, error: `Wrong arguments for ${message.name}: ${args?.error.issues[0]?.message ?? ""}` };
    }
    try {
      return { reply: message.call, value: await operation(...(args.data as unknown[])) };
    } catch (error) {
      return { reply: message.call, error: error instanceof Error ? error.message : String(error) };
    }
  }
}

function readCall(text: string): CallMessage | null {
  try {
    const message: unknown = JSON.parse(text);
    if (typeof message !== "object" || message === null) return null;
    const { call, name, args } = message as Partial<CallMessage>;
    return typeof call === "number" && typeof name === "string" && Array.isArray(args) ? { call, name, args } : null;
  } catch {
    return null;
  }
}
