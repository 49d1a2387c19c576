import type { ConsultWebAiArchitectFollowUp, ExecuteConsultWebAi, GetOpenWebAiTabInfo } from "#agent/consult/consult-types.ts";
import type { runChatTurn } from "#turn/run-chat-turn.ts";
import type { buildRequestContext, RequestContext } from "#turn/context/request-context.ts";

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

export const requestContext = port<(...asked: Parameters<typeof buildRequestContext>) => Promise<RequestContext>>("requestContext");
export const chatTurn = port<typeof runChatTurn>("chatTurn");
/** What plans and reviews need of the browser: AI chats that the owner has open in it. */
export const openWebAiTab = port<GetOpenWebAiTabInfo>("openWebAiTab");
export const webAiFollowUp = port<ConsultWebAiArchitectFollowUp>("webAiFollowUp");
export const webAiConsult = port<ExecuteConsultWebAi>("webAiConsult");
