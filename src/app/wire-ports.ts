import { chatTurn, requestContext } from "#platform/ports.ts";
import { isPopout } from "#platform/windows/main-window.ts";
import { buildRequestContext } from "#turn/context/request-context.ts";
import { runChatTurn } from "#turn/run-chat-turn.ts";

/** Lets lower rooms call what higher ones do. In a pop-out, where there are no chats, nobody runs a turn. */
export function wirePorts(): void {
  requestContext.fill(buildRequestContext);
  if (!isPopout()) chatTurn.fill(runChatTurn);
}
