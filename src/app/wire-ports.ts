import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { getOpenWebAiTabInfo } from "#agent/consult/chat/open-chats.ts";
import { chatTurn, openWebAiTab, requestContext, webAiConsult, webAiFollowUp } from "#platform/ports.ts";
import { isPanelWindow } from "#platform/windows/main-window.ts";
import { runChatTurn } from "#turn/run-chat-turn.ts";

/** Lets lower rooms call what higher ones do. In the window of a panel, where there are no chats, nobody runs a turn. */
export function wirePorts(): void {
  requestContext.fill(async (...asked) => {
    const { buildRequestContext } = await import("#turn/context/request-context.ts");
    return buildRequestContext(...asked);
  });
  if (!isPanelWindow()) chatTurn.fill(runChatTurn);
  openWebAiTab.fill((...wanted) => getOpenWebAiTabInfo(dockedBrowserAgent, ...wanted));
  webAiConsult.fill(async (...asked) => {
    const { executeConsultWebAi } = await import("#agent/consult/consult-web-ai.ts");
    return executeConsultWebAi(dockedBrowserAgent, ...asked);
  });
  webAiFollowUp.fill(async (request) => {
    const { consultWebAiArchitectFollowUp } = await import("#agent/consult/architect-follow-up.ts");
    return consultWebAiArchitectFollowUp(dockedBrowserAgent, request);
  });
}
