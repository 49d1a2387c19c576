import { namesFile } from "#common/search/names-file.ts";
import { noteOutsideWords } from "#conversation/limits/untrusted-data.ts";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { ownersWordsOf } from "#conversation/session/owners-words.ts";
import { recalledFiles } from "../context/recalled-memory.ts";
import type { TurnRun } from "../turn-run.ts";

type AskedTurn = Pick<TurnRun, "sessionId" | "history" | "step" | "firstReplyStep">;

/** In characters. Every step pays for them again, but to copy a list from reply to reply costs more. */
const longestKept = 10_000;
const lengthOfPicture = 6_000;
/** Some models refuse a request with more than five, and one may be of the page in front. */
const mostPictures = 4;
/** In messages: for so long, the owner may be asking about the files that he gave last. */
const longestTalk = 20;

/** The conversation with the files that the next step may be about. `room`: in characters, for those that were given before the last ones. */
export function withFilesAtHand(run: AskedTurn, sent: ChatMessage[], room: number): ChatMessage[] {
  const files = filesAtHand(run, sent, room);
  return sent.map((message) => {
    const attachments = files.get(message.id) ?? [];
    if (message.attachments || attachments.length === 0) return message;
    for (const { name, extractedText = "" } of attachments) noteOutsideWords(run.sessionId, name, `${name}\n${extractedText}`);
    return { ...message, attachments: [...attachments] };
  });
}

/**
 * By the message that they came with. The turn's first request has all: "And what does page two say?" asks about them too, or "Which
 * of the two offers is better?", and a page may have been read before the model is asked. Later steps keep the prompt's short texts.
 * A request holds few earlier messages: the files of one that has left it come with the first that is the owner's.
 */
function filesAtHand(
  { sessionId, history, step, firstReplyStep }: AskedTurn, sent: readonly ChatMessage[], room: number,
): ReadonlyMap<string, readonly ChatAttachment[]> {
  const prompt = history.at(-1);
  if (step > firstReplyStep) return new Map(prompt && [[prompt.id, shortTextsOf(prompt.attachments ?? [])]]);
  const files = new Map<string, readonly ChatAttachment[]>();
  const ids = new Set(sent.map(({ id }) => id));
  const firstId = sent.find(({ role }) => role === "user")?.id ?? "";
  const archived: readonly ChatMessage[] = recalledFiles.get(sessionId)
    .filter(({ id }) => history.every((message) => message.id !== id))
    .map((message) => ({ ...message, attachments: message.attachments?.filter(isDocument) }));
  let [left, pictures] = [room, 0];
  for (const [age, message] of [...archived, ...history].toReversed().entries()) {
    const { id, role, attachments = [] } = message;
    if (role !== "user" || attachments.length === 0) continue;
    const isNamed = archived.includes(message) || (prompt && attachments.some(({ name }) => namesFile(ownersWordsOf(prompt), name)));
    const isMeant = ids.has(id) || (files.size === 0 && age <= longestTalk) || isNamed;
    if (!isMeant) continue;
    pictures += picturesIn(attachments);
    if (files.size > 0 && (pictures > mostPictures || (left -= lengthOf(attachments)) < 0)) break;
    const place = ids.has(id) ? id : firstId;
    files.set(place, [...attachments, ...(files.get(place) ?? [])]);
  }
  return files;
}

/** A word such as "screenshot" is no wish to see an old one, and each picture costs much. Where it lies, the model reads all the same. */
function isDocument({ kind }: ChatAttachment): boolean {
  return kind !== "image" && kind !== "video";
}

function lengthOf(attachments: readonly ChatAttachment[]): number {
  return attachments.reduce((sum, { extractedText = "" }) => sum + extractedText.length, picturesIn(attachments) * lengthOfPicture);
}

function picturesIn(attachments: readonly ChatAttachment[]): number {
  return attachments.reduce((sum, { kind, keyframes = [] }) => sum + (kind === "image" ? 1 : keyframes.length), 0);
}

function shortTextsOf(attachments: readonly ChatAttachment[]): ChatAttachment[] {
  const texts = attachments.filter(({ kind, extractedText }) => (kind === "text" || kind === "pdf") && extractedText);
  return lengthOf(texts) <= longestKept ? texts : [];
}
