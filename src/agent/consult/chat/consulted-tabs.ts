import { z } from "zod";
import { entriesByName } from "#common/stored/entries.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";

/** Tabs in which a question waits for its answer. Nobody unloads them, or asks there as well. */
export const consultedTabs = new Set<string>();

const talkSchema = z.object({ address: z.string(), sessionId: z.string() });
const mostTalks = 100;
/** By tab. The tabs outlast the studio as well. */
const talks = storedRecord<Record<string, z.infer<typeof talkSchema>>>({
  key: "vyra_web_ai_talks_v1", schema: entriesByName(talkSchema), initial: {},
});

/** The studio has asked there for one of its own chats. */
export function noteTalk(tabId: string, url: string, sessionId = ""): void {
  const talk = { address: withoutQuery(url), sessionId };
  talks.update((known) => Object.fromEntries([...Object.entries(known).filter(([id]) => id !== tabId), [tabId, talk] as const].slice(-mostTalks)));
}

/** For which of the studio's chats a conversation has begun, "" for one that the owner has begun himself. */
export function chatOfTalk({ tabId, url }: { tabId: string; url: string }): string {
  const talk = talks.getState()[tabId];
  return talk?.address === withoutQuery(url) ? talk.sessionId : "";
}

function withoutQuery(url: string): string {
  return url.replace(/[?#].*/, "");
}
