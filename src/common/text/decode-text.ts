/** Windows' letters from 0x80 on, where the usual standard has none. Node's own decoder takes that standard for Windows'. */
const windowsLetters = "€\u0081‚ƒ„…†‡ˆ‰Š‹Œ\u008dŽ\u008f\u0090‘’“”•–—˜™š›œ\u009džŸ";

interface TextSource {
  charset?: string;
  /** The last letter may have lost some of its bytes. */
  isBeginning?: boolean;
}

/** Where nobody names a charset, what isn't UTF-8 comes from an older Windows program: many a bank still writes its lists so. */
export function decodeText(bytes: Uint8Array, { charset = markedCharset(bytes), isBeginning = false }: TextSource = {}): string {
  const decoder = decoderFor(charset);
  try {
    if (decoder.encoding !== "windows-1252") return decoder.decode(bytes, { stream: isBeginning });
  } catch {
    const text = new TextDecoder().decode(bytes);
    if (isMostlyWhole(text)) return text;
  }
  return new TextDecoder("windows-1252").decode(bytes)
    .replaceAll(/[\u0080-\u009f]/g, (letter) => windowsLetters.charAt(letter.charCodeAt(0) - 0x80));
}

/** A log may have a broken letter among many good ones. In text of another charset, all but the English letters are broken. */
function isMostlyWhole(text: string): boolean {
  const count = (letters: RegExp) => text.slice(0, 200_000).match(letters)?.length ?? 0;
  return count(/[^\0-\x7f\uFFFD]/g) > count(/\uFFFD/g);
}

/** Spreadsheets mark what they save as "Unicode text". */
function markedCharset([first, second]: Uint8Array): string {
  if (first === 0xff && second === 0xfe) return "utf-16le";
  return first === 0xfe && second === 0xff ? "utf-16be" : "";
}

function decoderFor(charset: string): InstanceType<typeof TextDecoder> {
  try {
    return new TextDecoder(charset || "utf-8", { fatal: !charset });
  } catch {
    return new TextDecoder("utf-8", { fatal: true });
  }
}
