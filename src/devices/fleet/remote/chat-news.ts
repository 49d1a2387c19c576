import { z } from "zod";
import { plansOfReplySchema, sentFileSchema } from "#common/fleet/door-protocol.ts";
import { createId } from "#common/ids.ts";
import { hiddenPromptEnding } from "#common/search/conversation-match.ts";
import { fileName } from "#common/text/file-name.ts";
import { isDeletedForGood, listChanges } from "#conversation/saving/list-changes.ts";
import { openChat } from "#conversation/saving/open-chats.ts";
import { findSession } from "#conversation/session/chat-store.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { ownersWordsOf } from "#conversation/session/owners-words.ts";
import { chatOfDevice } from "./chat-names.ts";
import { filesForPhone } from "./files-for-phone.ts";

const text = z.string();
const optionalText = text.optional().catch(undefined);
const flag = z.boolean().optional().catch(undefined);
const texts = z.array(text).optional().catch(undefined);

/** What the owner sees of a message on his phone, and what his phone has to know of it. */
const toldMessageSchema = z.object({
  id: text, role: z.enum(["user", "assistant", "system"]), content: text, timestamp: z.number(),
  ownersWords: optionalText, displayLabel: optionalText, hasTyped: flag, senderLabel: optionalText,
  isStreaming: flag, isStopped: flag, liveStepStatus: optionalText, executedActions: texts, error: z.union([z.boolean(), text]).optional().catch(undefined),
  checkedLinks: texts, planArtifacts: plansOfReplySchema, hasWritten: flag, writtenIn: optionalText, leftUndone: optionalText, asksToSignIn: z.enum(["code", "password"]).optional().catch(undefined),
  savedFiles: texts, openedApps: z.array(z.object({ url: text, title: text })).optional().catch(undefined),
  attachments: z.array(sentFileSchema).optional().catch(undefined),
});
export type ToldMessage = z.infer<typeof toldMessageSchema>;

const toldChatSchema = z.object({
  /** As the phone calls it. */
  id: text,
  /** To be shown with the next question: what the phone has by then. */
  stamp: text,
  /** All ids as they stand there. */
  order: z.array(text),
  /** The new and the changed ones. */
  messages: z.array(toldMessageSchema),
});
export type ToldChat = z.infer<typeof toldChatSchema>;

export const chatNewsRequestSchema = z.object({ chats: z.array(z.object({ id: text.min(1).max(80), stamp: text.max(200) })).max(20) });
export type ChatNewsRequest = z.infer<typeof chatNewsRequestSchema>;

const toldListChangeSchema = z.object({
  /** As the phone calls the chat. */
  id: text,
  title: optionalText,
  isDeleted: z.boolean(),
});
export type ToldListChange = z.infer<typeof toldListChangeSchema>;
export const chatNewsSchema = z.object({ ok: z.literal(true), chats: z.array(toldChatSchema), changes: z.array(toldListChangeSchema).catch([]) });

const mostMessages = 60;

/** Each state of a message, or of a chat's list of them, by when it was first looked at. */
const places = new WeakMap<object, number>();
let lastPlace = 0;
const run = createId("run");

/** What has been said and done in these chats since the phone has asked last. */
export async function tellChatNews(deviceId: string, { chats }: ChatNewsRequest): Promise<ToldChat[]> {
  const told = await Promise.all(chats.map(({ id, stamp }) => tellChat(deviceId, id, stamp)));
  return told.filter((chat) => chat !== null);
}

/** The names that the owner has given these chats here, and which of them he has deleted. */
export function tellListChanges(deviceId: string, { chats }: ChatNewsRequest): ToldListChange[] {
  const known = listChanges.getState();
  return chats.flatMap(({ id }) => {
    const idHere = chatOfDevice(deviceId, id);
    const change = known[idHere];
    return change ? [{ id, title: change.title, isDeleted: isDeletedForGood(idHere) && !findSession(idHere) }] : [];
  });
}

async function tellChat(deviceId: string, id: string, known: string): Promise<ToldChat | null> {
  const listed = findSession(chatOfDevice(deviceId, id));
  const [itsRun, itsPlace, itsEnd] = known.split(" ");
  // Its messages needn't be fetched for that.
  if (!listed || (!listed.messages && itsEnd === String(listed.updatedAt))) return null;
  const chat = await openChat(listed);
  if (!chat) return null;
  const shown = chat.messages.filter(isForPhone).slice(-mostMessages);
  const since = itsRun === run ? Number(itsPlace) : 0;
  const isNews = (state: object) => placeOf(state) > since;
  const messages = shown.filter(isNews);
  if (!isNews(chat.messages)) return null;
  // After a restart nobody could say whether a reply has gone on.
  const end = shown.some(({ isStreaming }) => isStreaming) ? 0 : chat.updatedAt;
  return { id, stamp: `${run} ${lastPlace} ${end}`, order: shown.map((message) => message.id), messages: await Promise.all(messages.map(asTold)) };
}

function placeOf(state: object): number {
  const place = places.get(state) ?? (lastPlace += 1);
  places.set(state, place);
  return place;
}

/** What went to another company's chat, the phone has been told as the reply. */
function isForPhone({ id, isColdReceipt, isRoutedReceipt, planReviewCouncil }: ChatMessage): boolean {
  return !id.endsWith(hiddenPromptEnding) && !isColdReceipt && !isRoutedReceipt && !planReviewCouncil;
}

/** Without what the model has read beside the owner's words. */
async function asTold(message: ChatMessage): Promise<ToldMessage> {
  const content = message.role === "user" ? ownersWordsOf(message) || (message.displayLabel ?? message.content) : message.content;
  return toldMessageSchema.parse({ ...message, content, savedFiles: message.savedFiles?.map(fileName), attachments: message.attachments && (await filesForPhone(message.attachments)) });
}
