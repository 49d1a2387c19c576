import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { finishBridgeAddress, readBridgeAddress } from "#platform/bridge-address.ts";
import { loadCachedBridgeTokens } from "#platform/bridge-tokens.ts";
import { toDataUrl } from "#platform/data-url.ts";
import { redrawPicture } from "#platform/redraw-picture.ts";

/** What every provider takes, by how it begins in base64: what a file says it is may be wrong, and then they refuse it. */
const usualTypes: [string, RegExp][] = [
  ["image/png", /^iVBORw0KGgo/],
  ["image/jpeg", /^\/9j\//],
  ["image/webp", /^UklGR.{7}RUJQ/],
  ["image/gif", /^R0lGOD/],
];
/** A photo straight from a phone is too large for some. */
const mostCharacters = 3_500_000;
const longestSide = 2000;

/** Makes the owner's pictures fit for every provider, and reads those that the chat keeps by their stored address alone. */
export function preparePictures(messages: readonly ChatMessage[]): Promise<ChatMessage[]> {
  return Promise.all(
    messages.map(async (message) => {
      if (message.role !== "user" || !message.attachments?.length) return message;
      return { ...message, attachments: await Promise.all(message.attachments.map(prepare)) };
    }),
  );
}

async function prepare(attachment: ChatAttachment): Promise<ChatAttachment> {
  if (attachment.kind !== "image" || attachment.extractedText) return attachment;
  try {
    return { ...attachment, dataUrl: await fit(await readPicture(attachment)) };
  } catch {
    // For one picture that it can't read, a provider would refuse this chat for ever.
    return { ...attachment, dataUrl: undefined, name: `${attachment.name} (it can't be read, so you don't see it)` };
  }
}

/** As a data address. */
async function readPicture({ dataUrl = "", mediaUrl }: ChatAttachment): Promise<string> {
  if (/^data:/i.test(dataUrl)) return dataUrl;
  await loadCachedBridgeTokens();
  const address = mediaUrl ?? dataUrl;
  // Only what lies in the studio's own store: an address that something else wrote would be told of this chat.
  const isStored = Boolean(readBridgeAddress(address)?.searchParams.get("path"));
  if (!isStored && !address.startsWith("blob:")) throw new Error("The picture isn't stored.");
  const answer = await fetch(finishBridgeAddress(address));
  if (!answer.ok) throw new Error("The picture is gone.");
  return toDataUrl(await answer.blob());
}

async function fit(address: string): Promise<string> {
  const data = address.slice(address.indexOf(",") + 1);
  const [type] = usualTypes.find(([, beginning]) => beginning.test(data)) ?? [];
  return type && data.length <= mostCharacters ? `data:${type};base64,${data}` : redrawPicture(address, longestSide);
}
