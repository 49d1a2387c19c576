import { makeDiagnostic, type DiagnosticEntry } from "./diagnostics.ts";

/** One problem as code editors copy it to the clipboard. */
interface EditorMarker {
  resource: string;
  message: string;
  startLineNumber?: unknown;
  startColumn?: unknown;
  endLineNumber?: unknown;
  severity?: unknown;
  owner?: unknown;
  source?: unknown;
  code?: unknown;
}

/** A text with this many brackets that never close is a log, not a list of problems. */
const maxUnclosedBrackets = 20;
const resourceKey = '"resource"';

function isEditorMarker(value: unknown): value is EditorMarker {
  if (typeof value !== "object" || value === null || Array.isArray(value)) return false;
  const { resource, message, startLineNumber, endLineNumber, severity, owner }: Partial<EditorMarker> = value;
  const isPlaced = [startLineNumber, endLineNumber, severity].some((field) => typeof field === "number");
  return Boolean(textIn(resource) && textIn(message)) && (isPlaced || typeof owner === "string");
}

function normalizeEditorMarker(marker: EditorMarker): DiagnosticEntry {
  const owner = textIn(marker.owner) || textIn(marker.source) || "diagnostics";
  const code = codeIn(marker.code);
  const severity = typeof marker.severity === "number" ? marker.severity : 8;
  const facts = {
    owner,
    ...(code && { code }),
    line: numberIn(marker.startLineNumber),
    column: numberIn(marker.startColumn),
    severityLabel: severity >= 8 ? "error" as const : severity >= 4 ? "warning" as const : "info" as const,
    message: marker.message.trim().replace(/\s+/g, " "),
  };
  return makeDiagnostic(facts, marker.resource, code ? `${owner} ${code}` : owner);
}

function textIn(value: unknown): string {
  return typeof value === "string" ? value.trim() : "";
}

function numberIn(value: unknown): number {
  return typeof value === "number" ? value : 1;
}

/** Some codes come with a link to their description: {value, target}. */
function codeIn(code: unknown): string {
  const value = typeof code === "object" && code !== null && "value" in code ? code.value : code;
  return typeof value === "number" ? String(value) : textIn(value);
}

/** The problems in a JSON text, a list or a single one; none when it is anything else. */
export function readMarkerList(text: string): DiagnosticEntry[] {
  if (!text.includes(resourceKey)) return [];
  try {
    const value: unknown = JSON.parse(text);
    return (Array.isArray(value) ? value : [value]).filter(isEditorMarker).map(normalizeEditorMarker);
  } catch {
    return [];
  }
}

/** Takes the JSON of editor problems out of a text, from code blocks and from between its words. */
export function extractMarkerJson(text: string): { cleanedText: string; extractedEntries: DiagnosticEntry[] } {
  if (!text.includes(resourceKey) || !text.includes('"message"')) return { cleanedText: text, extractedEntries: [] };
  const fencedEntries: DiagnosticEntry[][] = [];
  const unfenced = text.replace(/```(?:json)?([\s\S]*?)```/gi, (block, json: string) => {
    const entries = readMarkerList(json);
    if (entries.length === 0) return block;
    fencedEntries.push(entries);
    return "";
  });
  const { cleanedText, extractedEntries } = extractLooseMarkers(unfenced);
  return { cleanedText, extractedEntries: [...fencedEntries.flat(), ...extractedEntries] };
}

function extractLooseMarkers(text: string): { cleanedText: string; extractedEntries: DiagnosticEntry[] } {
  const extracted: DiagnosticEntry[][] = [];
  let cleanedText = "";
  let keptUpTo = 0;
  let searchedUpTo = 0;
  let unclosedCount = 0;
  while (unclosedCount < maxUnclosedBrackets) {
    const key = text.indexOf(resourceKey, searchedUpTo);
    if (key < 0) break;
    const opener = findOpener(text, searchedUpTo, key);
    const closer = opener < 0 ? -1 : findCloser(text, opener);
    if (opener >= 0 && closer < 0) unclosedCount++;
    const entries = closer < 0 ? [] : readMarkerList(text.slice(opener, closer + 1));
    if (entries.length > 0) {
      extracted.push(entries);
      cleanedText += text.slice(keptUpTo, opener);
      keptUpTo = closer + 1;
    }
    // A bracket may close before the key: going on right behind it would find the same key for ever.
    searchedUpTo = Math.max(closer + 1, key + resourceKey.length);
  }
  return { cleanedText: cleanedText + text.slice(keptUpTo), extractedEntries: extracted.flat() };
}

/** The bracket that opens the list or object around a key, not before `from`; -1 without one. */
function findOpener(text: string, from: number, key: number): number {
  const before = text.slice(from, key);
  const nearest = Math.max(before.lastIndexOf("["), before.lastIndexOf("{"));
  if (nearest < 0) return -1;
  const outer = before.slice(0, nearest).trimEnd();
  const isFirstOfList = before[nearest] === "{" && outer.endsWith("[");
  return from + (isFirstOfList ? outer.length - 1 : nearest);
}

function findCloser(text: string, opener: number): number {
  const open = text[opener];
  const close = open === "[" ? "]" : "}";
  let depth = 0;
  let isQuoted = false;
  for (let at = opener; at < text.length; at++) {
    const character = text[at];
    if (character === '"') isQuoted = !isQuoted;
    else if (isQuoted) at += character === "\\" ? 1 : 0;
    else if (character === open) depth++;
    else if (character === close && --depth === 0) return at;
  }
  return -1;
}
