/*
 * Sorts a file into a kind by its reported type or its name, and gives it a type that fits.
 * Whatever no rule knows counts as text.
 */
import type { AttachmentKind } from "#conversation/session/chat-attachment.ts";

interface KindRule {
  kind: AttachmentKind;
  typePrefix: string;
  endings: RegExp;
  defaultType: string;
}

/** In the order in which they are tried. */
const rules: KindRule[] = [
  { kind: "image", typePrefix: "image/", endings: /\.(?:png|jpe?g|gif|webp|bmp|svg|avif|ico|hei[cf])$/i, defaultType: "image/png" },
  {
    kind: "audio",
    typePrefix: "audio/",
    endings: /\.(?:mp3|wav|ogg|oga|m4a|flac|aac|opus|weba|wma|aiff)$/i,
    defaultType: "audio/mpeg",
  },
  { kind: "video", typePrefix: "video/", endings: /\.(?:mp4|webm|mov|mkv|m4v|avi|ogv|3gp)$/i, defaultType: "video/mp4" },
];

export function kindOfFile({ name, type }: Pick<File, "name" | "type">): { kind: AttachmentKind; mimeType: string } {
  // Type or ending is enough, and the first rule that fits wins: "a.mp4" of type audio/mp4 is
  // audio, as that rule stands before video.
  const rule = rules.find(({ typePrefix, endings }) => type.startsWith(typePrefix) || endings.test(name));
  // A type from another family gives way to the default: "talk.opus" as application/x-unknown
  // becomes audio/mpeg.
  if (rule) return { kind: rule.kind, mimeType: type.startsWith(rule.typePrefix) ? type : rule.defaultType };
  if (type === "application/pdf" || /\.pdf$/i.test(name)) return { kind: "pdf", mimeType: "application/pdf" };
  return { kind: "text", mimeType: type || "application/octet-stream" };
}
