import { memo } from "react";
import { messageRowPropsEqual, type MessageRowProps } from "#conversation/session/message-row-equality.ts";
import { ArchiveNote } from "./ArchiveNote.tsx";
import { OwnerMessage } from "./OwnerMessage.tsx";
import { Reply } from "./Reply.tsx";

/** Takes nothing but these two: the others draw again only when their own message changes. */
export const MessageRow = memo(function MessageRow({ message, settings }: MessageRowProps) {
  if (message.isColdReceipt) return <ArchiveNote />;
  return message.role === "user" ? <OwnerMessage message={message} /> : <Reply message={message} settings={settings} />;
}, messageRowPropsEqual);
