import type { runChatTurn } from "#turn/run-chat-turn.ts";
import type { buildRequestContext } from "#turn/context/request-context.ts";

/** A function of a higher room that lower ones call. */
export interface Port<Call> {
  readonly call: Call;
  fill(call: Call): void;
}

function port<Call>(name: string): Port<Call> {
  let filled: Call | undefined;
  return {
    get call() {
      if (!filled) throw new Error(`The port ${name} isn't filled: see app/wire-ports.ts.`);
      return filled;
    },
    fill: (call) => void (filled = call),
  };
}

export const requestContext = port<typeof buildRequestContext>("requestContext");
export const chatTurn = port<typeof runChatTurn>("chatTurn");
