import { boxOf } from "./boxes.ts";
import { found, shared } from "./found.ts";
import type { FramePlace } from "./frame-places.ts";
import type { PageLine } from "./lines.ts";
import { Walker } from "./walker.ts";

export interface PageWalk {
  url: string;
  title: string;
  /** With which the site answered; 0 when unknown. */
  httpStatus: number;
  viewHeight: number;
  /** The text in the order of the page; a number stands for the frame that lies there. */
  parts: (string | number)[];
  /** Which of the parts are only the names of buttons, fields and menus. */
  names: number[];
  frames: FramePlace[];
  /** `openClosedParts` tells. */
  mayHideParts: boolean;
}

/** To be called after a reading. Answers whether there is more to read now. */
export async function openClosedParts(): Promise<boolean> {
  return (await shared.daravorOpenParts?.(found.closed)) ?? false;
}

/**
 * What a person can read in the document, and all that can be used. Of a text that is longer than wanted, it gives what isn't
 * above the view, which begins at `viewTop`.
 */
export function walkPage(longestText: number, viewTop: number): PageWalk {
  // A window that a script has opened to write in it may be without anything for as long as it stands there.
  const start = (own("body") ?? own("documentElement") ?? document.createElement("body")) as Element;
  const walker = new Walker(longestText, viewTop);
  const { lines, usable, draggable, drawn, closed, places } = walker;
  // Older editors make a whole document of their own editable.
  if (document.designMode === "on") usable.push(start);
  walker.visit(start, { cursor: "auto", block: start, isHidden: false });
  lines.end(start);
  if (walker.hasMoreBelow) lines.add("(Some of the text shows only once you scroll to it.)", start);
  Object.assign(found, { usable, draggable, drawn, closed });
  shared.daravorFrames = walker.frames;
  return {
    url: location.href, title: String(own("title")), httpStatus: readStatus(), viewHeight: innerHeight,
    ...cutText(lines.all, longestText, viewTop), frames: places, mayHideParts: closed.length > 0,
  };
}

/** A picture named "body" hides the document's own. */
function own(name: "body" | "title" | "documentElement"): unknown {
  return Reflect.get(Document.prototype, name, document);
}

function cutText(lines: readonly PageLine[], longestText: number, viewTop: number): Pick<PageWalk, "parts" | "names"> {
  const lengthOf = ({ text }: PageLine) => (typeof text === "string" ? text.length + 1 : 0);
  const isLong = lines.reduce((sum, line) => sum + lengthOf(line), 0) > longestText;
  const parts: PageWalk["parts"] = [];
  const names: number[] = [];
  let length = 0;
  for (const line of lines) {
    const { text, block, isName } = line;
    if (isLong && boxOf(block).bottom <= viewTop) {
      if (parts.length === 0) parts.push("(Scroll up for the text above.)");
      continue;
    }
    length += lengthOf(line);
    if (length > longestText) {
      if (typeof text === "string" && length - text.length < longestText) parts.push(text.slice(0, longestText - length + text.length));
      parts.push("(Scroll down for the text below.)");
      break;
    }
    if (isName) names.push(parts.length);
    parts.push(text);
  }
  return { parts, names };
}

function readStatus(): number {
  const [arrival] = performance.getEntriesByType("navigation") as PerformanceNavigationTiming[];
  // An app that has gone on to another page by itself has had no answer for that one.
  const hasGoneOn = /^https?:$/.test(location.protocol) && URL.parse(arrival?.name ?? "")?.pathname !== location.pathname;
  return hasGoneOn ? 0 : (arrival?.responseStatus ?? 0);
}
