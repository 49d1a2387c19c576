import { plainly } from "../text/plainly.ts";
import { excerpt } from "../text/shorten.ts";

/** So end the ids of prompts that the studio gives the model itself. They stand in the chat, and the owner doesn't see them. */
export const hiddenPromptEnding = "_system_u";

/** So begins a reply that has come from another of the owner's devices. */
const remoteHeading = /^### 🖥️ Remote Session Reply — .*/;

const charactersBefore = 24;
const charactersAfter = 48;

export interface ConversationMatch {
  messageId: string;
  /** The words around what was searched for. */
  line: string;
}

export interface SearchedMessage {
  id: string;
  content: string;
  /** People remember a file's name, where they wrote little beside it. */
  attachments?: readonly { name: string }[] | undefined;
}

/** The newest message that has the words as they were typed, else the newest that has all of them. */
export function findConversationMatch(newestFirst: Iterable<SearchedMessage>, query: string): ConversationMatch | null {
  const wanted = plainly(query.trim());
  const words = wordsOf(wanted);
  if (words.length === 0) return null;
  let scattered: ConversationMatch | null = null;
  for (const { id, content, attachments = [] } of newestFirst) {
    const said = [content.replace(remoteHeading, ""), ...attachments.map(({ name }) => name)].join(" ");
    const plain = plainly(said);
    // Spares most messages the costly part.
    if (!words.every((word) => plain.includes(word))) continue;
    const text = said.replace(tableRow, asLine).replace(/\s+/g, " ").trim();
    const phraseAt = plainly(text).indexOf(wanted);
    if (phraseAt >= 0) return { messageId: id, line: cutAround(text, phraseAt, wanted.length) };
    const [first = ""] = words;
    scattered ??= { messageId: id, line: cutAround(text, Math.max(0, plainly(text).indexOf(first)), first.length) };
  }
  return scattered;
}

const tableRow = /^[ \t]*\|(.+)\|[ \t]*$/gm;

/** As the owner sees a table, it has no signs, and no row of dashes. */
function asLine(_row: string, cells: string): string {
  return /^[\s:|-]+$/.test(cells) ? "" : cells.split("|").map((cell) => cell.trim()).filter(Boolean).join(" · ");
}

/** Without the quotation marks and commas that stand around them: who searches for "tea shop" means these words. */
export function wordsOf(query: string): string[] {
  return query.toLowerCase().split(/\s+/).map((word) => word.replace(/^["“”„«»]+|["“”«»,;]+$/g, "") || word).filter(Boolean);
}

function cutAround(text: string, hit: number, length: number): string {
  return excerpt(text, hit - charactersBefore, hit + length + charactersAfter);
}
