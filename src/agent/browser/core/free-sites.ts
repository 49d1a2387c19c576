import { ownWordsIn } from "#common/guards/owner/owners-speech.ts";
import { isInScope } from "#conversation/ledger/domain-scope.ts";
import { sitesLeftAlone } from "#conversation/ledger/mission-ledger.ts";
import { inferLeaseOriginsFromText } from "#conversation/limits/lease-origins.ts";
import { getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { getOwnersWords } from "#conversation/session/session-prompts.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { infoOfProject } from "../../ide-bridge/bridge-state.ts";
import { pageOnScreen } from "../tabs/page-on-screen.ts";
import type { DockedBrowserAgent } from "./contract.ts";

/** The sites that the owner most likely wants to set the agent free on: those of his chat and its project, and the page that he sees. */
export function suggestFreeSites(agent: Pick<DockedBrowserAgent, "tabs" | "ownersTabId" | "currentUrl" | "currentTitle" | "projectInfo">): string[] {
  const project = projectOnScreen();
  const chat = getCurrentChatSessionId();
  const leftAlone = sitesLeftAlone(chat);
  // A mail that he quotes may name any site.
  const task = [ownWordsIn(getOwnersWords(chat)), project?.targetUrl ?? "", (project && infoOfProject(agent, project)?.liveServerUrl) ?? ""];
  return inferLeaseOriginsFromText(task.join(" "), pageOnScreen(agent).url).filter((site) => !leftAlone.some((scope) => isInScope(site, scope)));
}
