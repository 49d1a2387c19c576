import { memo } from "react";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { ArchiveNote } from "./ArchiveNote.tsx";
import { OwnerMessage } from "./OwnerMessage.tsx";
import { Reply } from "./Reply.tsx";

interface MessageRowProps {
  message: ChatMessage;
  settings: AppSettings;
}

/** Takes nothing but these two: the others draw again only when their own message changes. */
export const MessageRow = memo(function MessageRow({ message, settings }: MessageRowProps) {
  if (message.isColdReceipt) return <ArchiveNote message={message} />;
  return message.role === "user" ? <OwnerMessage message={message} /> : <Reply message={message} settings={settings} />;
});
