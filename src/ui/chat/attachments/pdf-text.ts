/**
 * Finds text in a PDF without parsing it, by searching its bytes for text blocks and the bracketed
 * strings in them.
 */
const longestText = 45_000;
const textObject = /BT([\s\S]*?)ET/g;
/**
 * An escaped bracket doesn't end the string: (a\)b) is one match.
 */
const literal = /\(((?:\\[\s\S]|[^\\()])*)\)/g;
const escapes = [
  ["\\n", "\n"],
  ["\\r", " "],
  ["\\t", " "],
  ["\\(", "("],
  ["\\)", ")"],
  ["\\\\", "\\"],
] as const;

/** The plain text in a document, as far as it isn't compressed. "" when there is none. */
export async function extractPdfTextFallback(file: Blob): Promise<string> {
  try {
    // This decoding turns each byte into one character, so binary parts can't make it fail.
    return textInPdf(new TextDecoder("latin1").decode(await file.arrayBuffer()));
  } catch {
    return "";
  }
}

function textInPdf(source: string): string {
  const objects = [...source.matchAll(textObject)].map(([, content = ""]) => {
    const strings = [...content.matchAll(literal)].map(([, string = ""]) => readEscapes(string));
    return strings.filter((string) => string.trim()).join(" ");
  });
  // Cut last, so the limit counts the text after its spaces are collapsed.
  return objects.join("\n").replace(/\s+/g, " ").trim().slice(0, longestText);
}

function readEscapes(string: string): string {
  return escapes.reduce((text, [escape, meant]) => text.replaceAll(escape, meant), string);
}
