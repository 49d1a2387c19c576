import { chatFact } from "../session/chat-fact.ts";
import type { OpenedApp } from "../session/chat-types.ts";

/** The bots' apps that the agent has opened in each chat since the last reply. */
const opened = chatFact<readonly OpenedApp[]>([]);

export function noteOpenedApp(sessionId: string, app: OpenedApp): void {
  opened.update(sessionId, (apps) => [...apps.filter(({ url }) => url !== app.url), app]);
}

export function takeOpenedApps(sessionId: string): readonly OpenedApp[] {
  const apps = opened.get(sessionId);
  opened.forget(sessionId);
  return apps;
}
