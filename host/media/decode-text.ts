const strictUtf8 = new TextDecoder("utf-8", { fatal: true });
/** Windows' letters from 0x80 on, where the usual standard has none. Node's own decoder takes that standard for Windows'. */
const windowsLetters = "€\u0081‚ƒ„…†‡ˆ‰Š‹Œ\u008dŽ\u008f\u0090‘’“”•–—˜™š›œ\u009džŸ";

/** Where nobody names a charset, what isn't UTF-8 comes from an older Windows program: many a bank still writes its lists so. */
export function decodeText(bytes: Buffer, charset = ""): string {
  const decoder = decoderFor(charset);
  try {
    if (decoder.encoding !== "windows-1252") return decoder.decode(bytes);
  } catch {
    // It isn't UTF-8.
  }
  return bytes.toString("latin1").replaceAll(/[\u0080-\u009f]/g, (letter) => windowsLetters.charAt(letter.charCodeAt(0) - 0x80));
}

function decoderFor(charset: string): typeof strictUtf8 {
  try {
    return charset ? new TextDecoder(charset) : strictUtf8;
  } catch {
    return strictUtf8;
  }
}
