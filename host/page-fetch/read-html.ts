/*
 * Walks once through the HTML from one "<" to the next, with no tree and no scripts run. Text
 * between tags is gathered in `text`, where block tags end a line and table cells are parted by "
 * | ". Links and fields go into `elements` on the way; a link's label is cut out of `text` once
 * the link ends. Broken markup is no error: whatever isn't closed reaches to the end.
 */
import { decodeEntities } from "./html-entities.ts";

export interface HtmlReading {
  title: string;
  text: string;
  /** One line per link or field. */
  elements: string;
  hasScripts: boolean;
}

/**
 * What stands inside these is skipped, up to their closing tag.
 */
const unread = new Set(["script", "style", "noscript", "template", "svg", "textarea", "select", "iframe", "object", "title"]);
/**
 * Tags that don't end a line; a name missing here does, table cells aside.
 */
const inline = new Set([
  "a", "abbr", "b", "bdi", "bdo", "cite", "code", "data", "del", "dfn", "em", "font", "i", "img", "ins", "kbd", "label", "mark", "q", "s", "samp",
  "small", "span", "strong", "sub", "sup", "time", "tt", "u", "var", "wbr",
]);
const longestText = 20_000;
const mostElements = 150;
/**
 * The value is in group 1, 2 or 3, depending on its quotes. The leading space keeps "href" from
 * matching in "data-href".
 */
const attribute = (name: string) => new RegExp(`\\s${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)'|([^\\s>]+))`, "i");
const attributes = Object.fromEntries(["href", "type", "name", "placeholder", "aria-label", "value", "alt"].map((name) => [name, attribute(name)]));

/** What a page's own HTML says, without running any of its scripts. */
export function readHtml(html: string, address: string): HtmlReading {
  // A set, so a link that comes twice with the same label and target is listed once.
  const elements = new Set<string>();
  let [text, title, hasScripts] = ["", "", false];
  let link: { href: string; start: number; name: string } | null = null;

  const write = (words: string) => {
    const tidy = decodeEntities(words).replace(/\s+/g, " ");
    // Drops a leading space at the start or after another space, so runs of spaces don't build up
    // across tags.
    text += /(?:^|\s)$/.test(text.slice(-1)) ? tidy.trimStart() : tidy;
  };
  const endLine = () => {
    if (text && !text.endsWith("\n")) text = `${text.trimEnd()}\n`;
  };
  const endLink = () => {
    if (!link) return;
    // An empty link falls back to its aria-label, or to the alt text of a picture in it.
    const label = text.slice(link.start).replace(/\s+/g, " ").trim().slice(0, 80) || link.name;
    const target = /^(?:#|javascript:|mailto:|tel:)/i.test(link.href) ? null : URL.parse(link.href, address);
    if (label && target) elements.add(`link "${label}" -> ${target.href}`);
    link = null;
  };

  // Gathers up to twice the final length, as trimming and dropping empty lines shorten it
  // afterwards.
  for (let place = 0; place < html.length && text.length < longestText * 2;) {
    const start = html.indexOf("<", place);
    write(html.slice(place, start < 0 ? html.length : start));
    if (start < 0) break;
    if (html.startsWith("<!--", start)) {
      place = after(html, "-->", start + 4);
      continue;
    }
    // A short slice is enough for the name and keeps the cost of each "<" small.
    const tag = /^<(\/?)([a-z][\w-]*)/i.exec(html.slice(start, start + 40));
    if (!tag) {
      // "a < b" is no tag.
      if (!/[!?/]/.test(html[start + 1] ?? "")) write("<");
      // Doctypes and the like are skipped up to their ">"; after a lone "<", reading goes on with
      // the next character.
      place = /[!?/]/.test(html[start + 1] ?? "") ? after(html, ">", start) : start + 1;
      continue;
    }
    const [, closing, written = ""] = tag;
    const name = written.toLowerCase();
    place = endOfTag(html, start + tag[0].length);
    // Attributes are sought only in the first 4000 characters of a tag.
    const whole = html.slice(start, Math.min(place, start + 4000));
    const value = (key: string) => {
      const found = attributes[key]?.exec(whole);
      return decodeEntities(found?.[1] ?? found?.[2] ?? found?.[3] ?? "").replace(/\s+/g, " ").trim();
    };

    // `place` jumps behind the element, but `name` and `whole` stay, so a `select` or `textarea`
    // is still listed as a field below.
    if (!closing && unread.has(name) && !whole.endsWith("/>")) {
      if (name === "script") hasScripts = true;
      const end = endOfElement(html, name, place);
      if (name === "title" && !title) title = decodeEntities(html.slice(place, end)).replace(/\s+/g, " ").trim();
      place = after(html, ">", end);
    }
    if (/^(?:input|textarea|select)$/.test(name) && !closing && elements.size < mostElements) {
      const type = value("type").toLowerCase();
      const isButton = /^(?:submit|button|image|reset)$/.test(type);
      const label = value("aria-label") || value("placeholder") || (isButton ? value("value") : "") || value("name");
      if (type !== "hidden" && label) elements.add(`${isButton ? "button" : name === "select" ? "list" : "textbox"} "${label.slice(0, 80)}"`);
    }
    if (name === "a") {
      // Links don't nest, so a new one also ends one that was left open.
      endLink();
      if (!closing) link = { href: value("href"), start: text.length, name: value("aria-label") };
    } else if (name === "img" && link && !link.name) link.name = value("alt");
    if (name === "td" || name === "th") {
      // The first cell of a row follows a line end and gets no bar: "Ann | 100".
      if (!closing && text && !text.endsWith("\n")) text = `${text.trimEnd()} | `;
    } else if (!inline.has(name)) endLine();
  }
  endLink();
  // Rows whose cells are all empty consist of bars alone and are dropped.
  const lines = text.split("\n").map((line) => line.trim()).filter((line) => /[^|\s]/.test(line));
  return { title, text: lines.join("\n").slice(0, longestText), elements: [...elements].slice(0, mostElements).join("\n"), hasScripts };
}

/**
 * Returns the place behind the mark, or the end of the text if there is none, which ends the walk.
 */
function after(html: string, mark: string, from: number): number {
  const found = html.indexOf(mark, from);
  return found < 0 ? html.length : found + mark.length;
}

/** Past the ">" that stands in no attribute's value. */
function endOfTag(html: string, from: number): number {
  let quote = "";
  for (let place = from; place < html.length; place += 1) {
    const character = html[place] ?? "";
    if (quote) {
      if (character === quote) quote = "";
    } else if (character === ">") return place + 1;
    else if ((character === '"' || character === "'") && html[place - 1] === "=") quote = character;
  }
  return html.length;
}

function endOfElement(html: string, name: string, from: number): number {
  // The look-ahead keeps "</titles>" from closing a "title". The result is where the closing tag
  // begins, not where it ends.
  const closing = new RegExp(`</${name}(?=[\\s>/])`, "gi");
  closing.lastIndex = from;
  return closing.exec(html)?.index ?? html.length;
}
