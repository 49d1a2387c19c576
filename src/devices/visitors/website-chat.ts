import { z } from "zod";
import { createId } from "#common/ids.ts";
import { entriesOf } from "#common/stored/entries.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";

const siteSchema = z.object({
  /** The bot that answers; "" for whichever is active. */
  botId: z.string(),
  /** All that it knows: what the owner wants strangers to know. */
  facts: z.string(),
});
/** A website of the owner, with who answers there. */
export type ChatSite = z.infer<typeof siteSchema>;

const websiteChatSchema = siteSchema.extend({
  isOn: z.boolean(),
  /** Further websites, such as another company's. Their code names them by these ids, whichever bot answers there. */
  others: entriesOf(siteSchema.extend({ id: z.string() })).default([]),
});

/** Whether visitors of the owner's website may ask one of his bots. */
export const websiteChat = storedRecord<z.infer<typeof websiteChatSchema>>({
  key: "daravor_website_chat_v1", schema: websiteChatSchema, initial: { isOn: false, botId: "", facts: "", others: [] },
});

const furtherSite = "website";

export function newSiteId(): string {
  return createId(furtherSite);
}

/** By what its code names. The first website's names a bot, or nobody; undefined for one that the owner has removed. */
export function siteOf(named: string): ChatSite | undefined {
  const chat = websiteChat.getState();
  return chat.others.find(({ id }) => id === named) ?? (named.startsWith(`${furtherSite}_`) ? undefined : chat);
}
