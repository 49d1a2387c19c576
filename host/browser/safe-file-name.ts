/** A character takes up to three bytes, and most systems allow 255 for a name. */
const longestNameLength = 80;
const windowsDeviceName = /^(?:con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i;

/** A name that a page or a server chose, made fit for a file on any system. */
export function safeFileName(suggested: string): string {
  const plain = suggested
    .replace(/[\p{Cc}\p{Cf}<>:"/\\|?*]+/gu, "_")
    .replace(/^[\s.]+|[\s.]+$/g, "")
    .replace(windowsDeviceName, "_$&");
  if (plain.length <= longestNameLength) return plain || "download";
  const extension = /\.[^.]{1,16}$/.exec(plain)?.[0] ?? "";
  return plain.slice(0, longestNameLength - extension.length) + extension;
}
