import type { ChatMessage } from "#conversation/session/chat-types.ts";
import type { ToldChat, ToldMessage } from "#devices/fleet/remote/chat-news.ts";

export const workingNote = (label: string) => `🖥️ **Executing on Remote Device (${label})...**`;

export function remoteReply(label: string, reply: string): string {
  return `### 🖥️ Remote Session Reply — ${label}\n\n${reply}`;
}

interface Here {
  computer: string;
  /** The replies whose end this phone waits for by itself. */
  awaited: ReadonlySet<string>;
}

/** A phone's chat as it stands on its computer. What the computer hasn't got, such as a message that is still to be sent, stays in its place. */
export function withToldMessages(here: readonly ChatMessage[], { order, messages }: ToldChat, { computer, awaited }: Here): ChatMessage[] {
  const known = new Map(here.map((message) => [message.id, message]));
  const told = new Map(messages.map((message) => [message.id, message]));
  const idsHere = order.map((id, place) => findOwnReply(here, order, place) ?? id);
  const first = idsHere.findIndex((id) => known.has(id));
  // Its chat began before the two had the same ids: all of that is here already.
  if (first < 0 && here.length > 0) return [...here];

  const listed = order.slice(Math.max(0, first)).flatMap((id, index) => {
    const before = known.get(idsHere[index + Math.max(0, first)] ?? id);
    const news = told.get(id);
    if (!news) return before ?? [];
    return before && before.id !== id ? asOwnReply(news, before, computer, awaited.has(before.id)) : { ...before?.role === "user" && before, ...news, ...(before?.attachments && { attachments: before.attachments }), isAtHome: true };
  });
  const listedIds = new Set(listed.map(({ id }) => id));
  /** By the message that they stand behind. */
  const others = new Map<string, ChatMessage[]>();
  let last = "";
  for (const message of here) {
    if (listedIds.has(message.id)) last = message.id;
    // What stands before all of it is older than what the computer tells. The rest is gone there.
    else if (!last || !message.isAtHome) others.set(last, [...(others.get(last) ?? []), message]);
  }
  return [...(others.get("") ?? []), ...listed.flatMap((message) => [message, ...(others.get(message.id) ?? [])])];
}

/** The reply to a prompt of this phone has an id of its own here. */
function findOwnReply(here: readonly ChatMessage[], order: readonly string[], place: number): string | undefined {
  const prompt = here.findIndex(({ id, role }) => role === "user" && id === order[place - 1]);
  const next = prompt < 0 ? undefined : here[prompt + 1];
  return next?.id.endsWith("_ra") && !order.includes(next.id) ? next.id : undefined;
}

function asOwnReply(news: ToldMessage, before: ChatMessage, computer: string, isAwaited: boolean): ChatMessage {
  const content = news.content ? remoteReply(computer, news.content) : news.isStreaming ? workingNote(computer) : "";
  // The computer was gone in the middle of it, and knows only that it stopped. "Continue" stands beside the error.
  const isGoingOn = news.isStreaming && content.length > before.content.length;
  const wasCutOff = before.error && !isGoingOn && (news.isStopped || news.isStreaming);
  const reply = { ...news, id: before.id, content, isAtHome: true, ...(wasCutOff && { error: before.error, isStopped: undefined, isStreaming: undefined, liveStepStatus: undefined }) };
  if (!isAwaited) return reply;
  const { isStreaming, liveStepStatus } = before;
  return { ...reply, content: content || before.content, isStreaming, liveStepStatus, isStopped: undefined, error: undefined };
}
