import { z } from "zod";
import { storedRecord } from "#platform/storage/stored-record.ts";

const websiteChatSchema = z.object({
  isOn: z.boolean(),
  /** The bot that answers; "" for whichever is active. */
  botId: z.string(),
  /** All that it knows: what the owner wants strangers to know. */
  facts: z.string(),
});

/** Whether visitors of the owner's website may ask one of his bots. */
export const websiteChat = storedRecord<z.infer<typeof websiteChatSchema>>({
  key: "daravor_website_chat_v1", schema: websiteChatSchema, initial: { isOn: false, botId: "", facts: "" },
});
