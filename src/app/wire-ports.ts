import { chatTurn, requestContext } from "#platform/ports.ts";
import { buildRequestContext } from "#turn/context/request-context.ts";
import { runChatTurn } from "#turn/run-chat-turn.ts";

/** Lets lower rooms call what higher ones do. */
export function wirePorts(): void {
  requestContext.fill(buildRequestContext);
  chatTurn.fill(runChatTurn);
}
