import { script } from "./inline-formulas.ts";
import type { FoundToken } from "./inline-tokens.ts";
import { asFileAddress, isFilePath } from "./local-file-link.ts";

/** Others lead nowhere from a chat, or to a script. */
const linkTarget = /^(?:https?:\/\/|file:\/\/\/|[a-z]:[\\/]|\/api\/bridge\/)/i;
const mailOrPhone = /^(?:mailto|tel):([^?]+)/i;
/** `<address>`, which may have blanks, `address "Title"` or both. */
const titledTarget = /^(?:<([^<>\n]+)>|([^\s<>]+))(?:\s+(?:"[^"]*"|'[^']*'))?$/;
const footnote = /(?<=[^\s[\\])\[\^(\d{1,2})\](?![\w(*+?{:])|(?<=^|\n)\[\^(\d{1,2})\]:\s/y;
/** Brackets in brackets in brackets are no link any more, but perhaps a log of ten thousand lines. */
const mostOpen = 3;

/** A link or a picture. Label and address may hold brackets in pairs, as "Tea_(plant)" does. */
export function readLink(text: string, at: number): FoundToken | null {
  const isImage = text[at] === "!";
  const labelStart = at + (isImage ? 2 : 1);
  const labelEnd = findClosing(text, labelStart, /[[\]]/g).own;
  if (labelEnd === undefined || text[labelEnd + 1] !== "(") return null;
  const label = text.slice(labelStart, labelEnd);
  const targetStart = labelEnd + 2;
  const { own, first } = findClosing(text, targetStart, /[()]/g);
  for (const end of [own, first]) {
    if (end === undefined) continue;
    const written = text.slice(targetStart, end).trim();
    const [, bracketed, plain] = titledTarget.exec(written) ?? [];
    const target = bracketed ?? plain;
    // Only a path has blanks. Elsewhere a bracket stayed open, and what follows isn't part of the address.
    if (!target && end !== first && !isFilePath(written)) continue;
    const address = asFileAddress(target ?? written);
    const [, contact] = (label && !isImage && mailOrPhone.exec(address)) || [];
    if (contact) return { token: { kind: "text", text: /@|\d{3}/.test(label) ? label : `${label} (${contact})` }, end: end + 1 };
    if (!isImage && !(label && linkTarget.test(address))) return null;
    return { token: { kind: isImage ? "image" : "link", text: label, target: address }, end: end + 1 };
  }
  return null;
}

/** The number of a footnote, in the text or where the note itself begins. */
export function readFootnote(text: string, at: number): FoundToken | null {
  footnote.lastIndex = at;
  const [whole, inText, atStart] = footnote.exec(text) ?? [];
  if (!whole) return null;
  return { token: { kind: "text", text: inText ? script("^", inText) : `${script("^", atStart ?? "")} ` }, end: at + whole.length };
}

/** The bracket that closes the one before `start`, and the first that closes any. */
function findClosing(text: string, start: number, brackets: RegExp): { own?: number; first?: number } {
  let open = 1;
  let first: number | undefined;
  brackets.lastIndex = start;
  for (let found = brackets.exec(text); found && open <= mostOpen; found = brackets.exec(text)) {
    open += found[0] === "[" || found[0] === "(" ? 1 : -1;
    if (found[0] === "]" || found[0] === ")") first ??= found.index;
    if (open === 0) return { own: found.index, first };
  }
  return { first };
}
