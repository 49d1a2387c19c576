import { inferLeaseOriginsFromText } from "#conversation/limits/lease-origins.ts";
import { getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { getOwnersWords } from "#conversation/session/session-prompts.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { DockedBrowserAgent } from "./contract.ts";

/** The sites that the owner most likely wants to set the agent free on: those of his task and project, and the page in front. */
export function suggestFreeSites({ currentUrl, projectInfo }: Pick<DockedBrowserAgent, "currentUrl" | "projectInfo">): string[] {
  const task = [
    getOwnersWords(getCurrentChatSessionId()), projectHub.getActiveProject()?.targetUrl ?? "", projectInfo?.liveServerUrl ?? "",
  ];
  return inferLeaseOriginsFromText(task.join(" "), currentUrl);
}
