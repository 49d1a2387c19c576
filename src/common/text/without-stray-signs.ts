/** England, Scotland and Wales: no other flags are written so. */
const flag = /🏴\u{e0067}\u{e0062}(?:\u{e0065}\u{e006e}\u{e0067}|\u{e0073}\u{e0063}\u{e0074}|\u{e0077}\u{e006c}\u{e0073})\u{e007f}/u;
/** "❤️", "1️⃣" and rare forms of a Chinese sign. */
const drawnOtherwise = /[\p{So}\p{Sm}\p{Extended_Pictographic}\d#*][\ufe0e\ufe0f]|\p{Script=Han}[\ufe00-\ufe0f\u{e0100}-\u{e01ef}]/u;
const signs = new RegExp(`(?:${flag.source}|${drawnOtherwise.source})|([\\ufe00-\\ufe0f\\u{e0000}-\\u{e01ef}])`, "gu");

/** Signs that only say how the one before them is drawn. Anywhere else nobody sees them, and they can carry a text of their own. */
export function withoutStraySigns(text: string): string {
  return text.replace(signs, (found, stray?: string) => (stray ? "" : found));
}
