/** How a secret stands in addresses, in JSON and in other programs' output. */
export function writtenForms(secret: string): string[] {
  const inAddress = new URLSearchParams([["", secret]]).toString().slice(1);
  const inJson = JSON.stringify(secret).slice(1, -1);
  const inPlainJson = inJson.replace(/[^\0-~]/g, (letter) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, "0")}`);
  const encoded = [encodeURIComponent(secret), inAddress];
  const inSmallLetters = encoded.map((form) => form.replace(/%../g, (code) => code.toLowerCase()));
  return [...new Set([secret, inJson, inPlainJson, ...encoded, ...inSmallLetters])];
}

/** The base64 of a text that holds the secret, wherever in it that stands. */
export function base64Forms(secret: string): string[] {
  return [0, 1, 2].map((before) => Buffer.from(" ".repeat(before) + secret).toString("base64").slice(before && 4, -4));
}
