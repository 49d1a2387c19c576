import { isRecord } from "#common/is-record.ts";

/** A part of an API document. Anybody may have written it, so nothing of it is taken for granted. */
export type DocumentNode = Readonly<Record<string, unknown>>;

export function nodeIn(node: unknown, name: string): DocumentNode | undefined {
  const value = isRecord(node) ? node[name] : undefined;
  return isRecord(value) ? value : undefined;
}

export function textIn(node: unknown, name: string): string {
  const value = isRecord(node) ? node[name] : undefined;
  return typeof value === "string" ? value.trim() : "";
}

/** Follows references to other places of the document. One that leads nowhere stays as it is. */
export function followReferences(document: DocumentNode, node: unknown, longestChain: number): unknown {
  let current = node;
  for (let step = 0; step < longestChain; step += 1) {
    const reference = textIn(current, "$ref");
    if (!reference.startsWith("#/")) return current;
    const found = reference.slice(2).split("/").reduce<unknown>((place, name) => {
      const key = name.replaceAll("~1", "/").replaceAll("~0", "~");
      return isRecord(place) && Object.hasOwn(place, key) ? place[key] : undefined;
    }, document);
    if (found === undefined) return current;
    current = found;
  }
  return current;
}

/** Also one in YAML: the owner hears that it can't be read, and doesn't take the app for one that is asked directly. */
export function looksLikeApiDocument(text: string): boolean {
  return /^(?:[{[]|(?:openapi|swagger)\s*:)/i.test(text.trim().replace(/^(?:(?:#|---).*\n\s*)+/, ""));
}

/** Why a document can't be read, and what helps. */
export function explainUnreadable(text: string, reason: string): string {
  const isYaml = looksLikeApiDocument(text) && !/^[{[]/.test(text.trim());
  return isYaml ? `${reason} This is YAML: most services offer the same document as JSON, too.` : reason;
}
