/** Tabs in which a question waits for its answer. Nobody unloads them, or asks there as well. */
export const consultedTabs = new Set<string>();

const talks = new Map<string, { address: string; sessionId: string }>();

/** The studio has asked there for one of its own chats. */
export function noteTalk(tabId: string, url: string, sessionId = ""): void {
  talks.set(tabId, { address: withoutQuery(url), sessionId });
}

/** For which of the studio's chats a conversation has begun, "" for one that the owner has begun himself. */
export function chatOfTalk({ tabId, url }: { tabId: string; url: string }): string {
  const talk = talks.get(tabId);
  return talk?.address === withoutQuery(url) ? talk.sessionId : "";
}

function withoutQuery(url: string): string {
  return url.replace(/[?#].*/, "");
}
