/*
 * Joins the reading of a page and those of its nested frames into one reading, and turns it into
 * text. joinDocuments flattens the tree of documents, puts the lines of a frame where the frame
 * stands, and works out the title and the chat dates. From its result, textBesideElements leaves
 * out name lines that repeat element labels, and describeElements prints the elements document by
 * document. The numbers in nameLines count the joined lines, so text and nameLines have to be made
 * from the same list.
 */
import type { PageElement } from "../../in-page/number-elements.ts";
import type { PageSigns } from "../../in-page/signs.ts";
import type { DocumentReading } from "./read-documents.ts";
import { nameOfPage } from "./wrap-page-text.ts";

/** A page with its frames, as one. */
export interface PageReading extends PageSigns {
  url: string;
  title: string;
  httpStatus: number;
  text: string;
  /** The lines of it that are only the names of buttons, fields and menus. */
  nameLines: ReadonlySet<number>;
  elements: PageElement[];
  chatDates: string[];
  /** The page itself, and its frames. */
  documents: [DocumentReading, ...DocumentReading[]];
}

/**
 * The whole line must be a date: "Mon, 3 March", "March 14, 2024" and "12.3.24" match, while "14
 * March" and "Seen yesterday" don't.
 */
const dateLine =
  /^(?:today|yesterday|(?:(?:mon|tues|wednes|thurs|fri|satur|sun)day|(?:mon|tue|wed|thu|fri|sat|sun))(?:,? .{3,20})?|(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]* \d{1,2}(?:,? \d{4})?|\d{1,2}[./]\d{1,2}[./]\d{2,4})$/i;

export function joinDocuments(page: DocumentReading): PageReading {
  const documents = allOf(page);
  const signs = documents.map((document) => document.signs);
  const elements = documents.flatMap((document) => document.elements);
  const name = nameOfPage(page.walk.title);
  // nameOfPage gave nothing for a title that isn't blank. Such a title becomes the first line of
  // the text, and a note takes its place.
  const isHidden = name === "" && page.walk.title.trim() !== "";
  const title = isHidden ? "(among the page text)" : name;
  const lines = [...(isHidden ? [{ text: page.walk.title, isName: false }] : []), ...linesIn(page)];
  const text = lines.map((line) => line.text).join("\n");
  // "#12 textbox" with the label "Reply" makes a chat, a button with that label doesn't.
  const isChat = elements.some(({ line, label }) => /^#\d+ textbox/.test(line) && /message|reply|chat/i.test(label));
  const { url, httpStatus } = page.walk;
  return {
    url, title, httpStatus, text, elements, documents,
    nameLines: new Set(lines.flatMap(({ isName }, index) => (isName ? [index] : []))),
    alerts: [...new Set(signs.flatMap(({ alerts }) => alerts))].slice(0, 6),
    sections: page.signs.sections,
    devError: signs.find(({ devError }) => devError)?.devError ?? "",
    codeGroups: signs.flatMap(({ codeGroups }) => codeGroups),
    accountSignals: page.signs.accountSignals,
    isChallenge: page.signs.isChallenge,
    hasOpenTurnstile: page.signs.hasOpenTurnstile,
    chatDates: isChat ? [...new Set(text.split("\n").filter((line) => dateLine.test(line)))].slice(0, 12) : [],
  };
}

/**
 * Depth first with the document itself in front, so the list is never empty. Frames without a
 * reading are skipped.
 */
function allOf(document: DocumentReading): [DocumentReading, ...DocumentReading[]] {
  return [document, ...document.frames.flatMap((frame) => (frame ? allOf(frame) : []))];
}

interface TextLine {
  text: string;
  isName: boolean;
}

function linesIn({ walk, frames }: DocumentReading): TextLine[] {
  // These are numbers of parts, not of lines: all lines of a named part count as names.
  const names = new Set(walk.names);
  let lastMissing = "";
  return walk.parts.flatMap((part, index): TextLine[] => {
    if (typeof part === "string") {
      lastMissing = "";
      return part.split("\n").map((text) => ({ text, isName: names.has(index) }));
    }
    // A part that is a number stands for the frame with that index, both in the readings and in
    // walk.frames.
    const frame = frames[part];
    if (frame) return linesIn(frame);
    const host = walk.frames[part]?.host;
    const missing = `(Parts of the page${host ? ` from ${host}` : ""} can't be read yet.)`;
    // Twenty such parts are as good as one.
    if (missing === lastMissing) return [];
    lastMissing = missing;
    return [{ text: missing, isName: false }];
  });
}

/** The text as the model reads it: the names of what is listed among the elements aren't said again. */
export function textBesideElements({ text, nameLines, elements }: PageReading): string {
  // Longest first: if "Save" went before "Save as", a lone "as" would stay and keep the line.
  const listed = [...new Set(elements.map(({ label }) => label))].filter(Boolean).sort((one, other) => other.length - one.length);
  // "Save | Cancel" is listed if both labels are, but "Save | Cancel | 3" keeps its 3 and stays.
  const isListed = (line: string) => !/[\p{L}\p{N}]/u.test(listed.reduce((rest, name) => rest.replace(name, " "), line.replaceAll(" | ", " ")));
  return text.split("\n").filter((line, index) => !nameLines.has(index) || !isListed(line)).join("\n");
}

/** A line for each element but those that are named already. */
export function describeElements({ documents }: PageReading, named: ReadonlySet<string>): string {
  return documents.map((document) => linesOf(document, named)).filter(Boolean).join("\n");
}

/** What can be used now: a dialog that lies over the page comes first. */
export function usableIn({ elements, cover }: DocumentReading): PageElement[] {
  return cover ? elements.filter(({ isCovered }) => !isCovered) : elements;
}

/** A form that was just opened is to be filled in, and no hindrance. */
function describeCover(cover: string, hasElements: boolean, under: number): string {
  const advice = hasElements ? "Go on in it, or close it." : "If it only tells that something loads, wait; else deal with it first.";
  return `(Over the page lies "${cover}". ${advice}${under > 0 ? ` Under it are ${under} elements more.` : ""})`;
}

function linesOf(document: DocumentReading, named: ReadonlySet<string>): string {
  const { way, walk, elements, omitted, cover } = document;
  const usable = usableIn(document);
  const lines = usable.filter(({ id }) => !named.has(id)).map(({ line }) => line);
  const under = elements.length - usable.length;
  // The cover goes in front before the heading does, so the heading ends up on top of both.
  if (cover) lines.unshift(describeCover(cover, lines.length > 0, under));
  if (lines.length > 0 && way.length > 0) lines.unshift(`In the part from ${URL.parse(walk.url)?.host || "this page"}:`);
  if (omitted > 0) lines.push(`(${omitted} more, farther away: scroll to them.)`);
  return lines.join("\n");
}
