/** Not those of a signed token, whose parts a point joins: it only says who is signed in. */
const packed = /(?<![\w+/.-])[\w+/-]{16,}(?![\w+/.-])/g;
/** A mail's text in base64 stands in lines of one length. */
const lineEnd = /(?<=^[\w+/]{60,76})\r?\n(?=[\w+/]+={0,2}\r?$)/gm;
const mostTexts = 6;

/** What a request carries in base64, in plain words: whoever looks at it can't read that by eye. */
export function packedTexts(body: string): string[] {
  return Array.from(body.replace(lineEnd, "").matchAll(packed), ([code]) => unpack(code)).filter(Boolean).slice(0, mostTexts).map((text) => `In it stands packed: ${text}`);
}

/** "" for what is no text, such as an id or a picture. */
function unpack(code: string): string {
  try {
    const bytes = Uint8Array.from(atob(code.replaceAll("-", "+").replaceAll("_", "/")), (sign) => sign.charCodeAt(0));
    const text = new TextDecoder("utf-8", { fatal: true }).decode(bytes);
    return /^[\p{L}\p{N}\p{P}\p{S}\s]{8,}$/u.test(text) ? text : "";
  } catch {
    return "";
  }
}
