import { operationArguments } from "#common/operations/operation-arguments.ts";
import type { CallMessage, HostMessage, HostOffer } from "#common/operations/operation-types.ts";
import type { ShellEvents } from "#common/operations/shell-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import type { OperationFamily, PageWindow } from "./operation-family.ts";

type AnyOperation = (...args: unknown[]) => Promise<unknown>;

const events: Record<keyof ShellEvents, true> = {
  onDockedViewEvent: true, onOllamaSetupProgress: true, onLlamaCppSetupProgress: true, onSystemHeartbeat: true,
  onWindowUnknown: true, onMainWindowChosen: true, onBroadcastElsewhere: true, onChatsAtWorkElsewhere: true, onBridgeUpdate: true,
  onSpeechModelProgress: true, onAtlasChanged: true, onAtlasAssignmentUpdated: true, onAtlasDragStart: true, onSystemGuardDetail: true,
  onFleetDoorChange: true, onFleetPeerRequest: true, onFleetPeerGone: true, onWebsiteQuestion: true, onStudioRestart: true,
};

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

  get offer(): HostOffer {
    return { operations: [...this.#operations.keys()], events: Object.keys(events) };
  }

  /** Answers the reply to send, or null for a message that is no call at all. */
  async answer(text: string): Promise<string | null> {
    const call = readCall(text);
    if (!call) return null;
    try {
      return JSON.stringify({ reply: call.call, value: await this.#run(call) } satisfies HostMessage);
    } catch (error) {
      const reason = reasonOf(error);
      return JSON.stringify({ reply: call.call, error: reason } satisfies HostMessage);
    }
  }

  #run({ name, args }: CallMessage): Promise<unknown> {
    const operation = this.#operations.get(name);
    if (!operation) throw new Error(`The host has no operation "${name}".`);
    const checked = operationArguments.get(name)?.safeParse(args);
    if (!checked?.success) throw new Error(`Wrong arguments for ${name}: ${checked?.error.issues[0]?.message ?? ""}`);
    return operation(...(checked.data as unknown[]));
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
