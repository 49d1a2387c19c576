import { acknowledgeWorkspaceWebhookEvents, type WebhookEvent } from "#connectors/official-api/webhooks.ts";
import { companyOfWorkspace } from "#connectors/official-api/workspace.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { recordsByLine } from "#common/text/records-by-line.ts";
import { escapeOutsideText, wrapUntrustedExternalData } from "#conversation/limits/untrusted-data.ts";
import { chatsAreThere, chatStore, findSession, messagesIn } from "#conversation/session/chat-store.ts";
import { runChatTurn } from "../run-chat-turn.ts";
import { defaultBotId, newSession } from "../sessions/new-session.ts";

const sessionId = "session_service_events";
const longestEvents = { head: 16_000, tail: 4000 };

/** Has the agent look at what services have sent, in a chat of its own. What comes to nothing there, the gateway tells of again. */
export async function readServiceEvents({ workspaceId, events }: { workspaceId: string; events: readonly WebhookEvent[] }): Promise<void> {
  await chatsAreThere();
  if (!findSession(sessionId)) chatStore.updateSessions((sessions) => [newSession({ id: sessionId, title: "🔔 From your services", botId: defaultBotId }), ...sessions]);
  const { wrappedText } = wrapUntrustedExternalData({ rawText: middleCut(recordsByLine(events), longestEvents), sourceLabel: "connected services", sessionId });
  // All companies' services tell in the same chat.
  const company = companyOfWorkspace(workspaceId);
  const whose = company && ` for ${company}`;
  const task = `The owner's connected services have sent this${escapeOutsideText(whose)}. Tell him in a few sentences what he should know or do${company && ", and name the company"}. Change nothing.`;
  const reply = await runChatTurn(`${task}\n\n${wrappedText}`, undefined, {
    sessionId, hiddenSystemTrigger: true, ownersWords: "", bridgeReadOnly: true, isAboutWholeProject: true, suppressDesktopSpeaker: true,
    compactDisplayLabel: `Your services have sent something${whose}`,
  });
  const hasFailed = messagesIn(sessionId).at(-1)?.error !== undefined;
  if (reply && !hasFailed) await acknowledgeWorkspaceWebhookEvents(workspaceId, events.map(({ id }) => id));
}
