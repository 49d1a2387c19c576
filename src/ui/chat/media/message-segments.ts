import { asFileAddress } from "../markdown/local-file-link.ts";
import { detectMediaType, type MediaType } from "./media-type.ts";

export type MessageSegment =
  | { kind: "markdown"; text: string }
  | { kind: "media"; mediaType: MediaType; src: string; title?: string };

const speechTags = /<vyra_speak[^<>]*>|<\/vyra_speak>/g;
/** Without one of these a message is one Markdown text. */
const anyTag = /<(?:vyra_|(?:audio|video|img|iframe)\s)|<\/vyra_media>/i;
const closedFence = /```[\s\S]*?```/g;
/** Its end is still to come, or never came: what follows is code all the same. */
const openFence = /^[^\S\n]*`{3,4}[^\s`]*[^\S\n]*$/m;
/** At the end of a reply that is being written: shown, it would flash up as text. */
const unfinishedTag = /<(?:vyra_\w*|(?:audio|video|img|iframe)\s+[\w-]+=)[^>`\n]*$/i;
const openingTag = /<(vyra_media|audio|video|img|iframe)\s([^>]*)>/gi;
const strayTag = /<\/vyra_media>/gi;
/** Also one that is still being written. Who explains a tag shows it like this. */
const codeSpan = /`[^`\n]+(?:`|$)/g;

const attribute = /(?<![\w:-])([\w:-]+)\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+))/g;
const sourceNames = ["src", "url", "href", "path", "file"];
const titleNames = ["title", "alt", "name", "label"];

interface Attribute {
  name: string;
  value: string;
  isQuoted: boolean;
}

/**
 * Cuts a message into Markdown and the media that its tags name; tags in code stay code. While the message
 * grows at its end, what stands before the last closed code is not read again.
 */
export class GrowingMessage {
  #settledText = "";
  #settledSegments: readonly MessageSegment[] = [];

  read(content: string): readonly MessageSegment[] {
    const text = content.replace(speechTags, "");
    if (!anyTag.test(text)) return text ? [{ kind: "markdown", text }] : [];
    if (!text.startsWith(this.#settledText)) {
      this.#settledText = "";
      this.#settledSegments = [];
    }
    const segments = [...this.#settledSegments];
    const rest = text.slice(this.#settledText.length);
    let end = 0;
    for (const fence of rest.matchAll(closedFence)) {
      readStretch(rest.slice(end, fence.index), segments);
      addMarkdown(fence[0], segments);
      end = fence.index + fence[0].length;
    }
    this.#settledText += rest.slice(0, end);
    this.#settledSegments = [...segments];
    const last = rest.slice(end);
    const codeAt = openFence.exec(last)?.index ?? last.length;
    readStretch(last.includes("```") ? last.slice(0, codeAt) : last.replace(unfinishedTag, ""), segments);
    addMarkdown(last.slice(codeAt), segments);
    return segments;
  }
}

function readStretch(stretch: string, segments: MessageSegment[]): void {
  if (stretch.startsWith("```")) return addMarkdown(stretch, segments);
  const closings = new Map<string, number[]>();
  const withoutCode = stretch.replace(codeSpan, (code) => " ".repeat(code.length));
  // Behind the last bracket nothing can be a tag, but looking for its end would take long.
  const tags = withoutCode.slice(0, withoutCode.lastIndexOf(">") + 1).matchAll(openingTag);
  let end = 0;
  for (const tag of tags) {
    // Inside the one before.
    if (tag.index < end) continue;
    const [whole, name = "", attributes = ""] = tag;
    addMarkdown(stretch.slice(end, tag.index).replace(strayTag, ""), segments);
    end = tag.index + whole.length;
    let inner = "";
    if (!attributes.endsWith("/")) {
      const closing = `</${name.toLowerCase()}>`;
      const places = closings.get(closing) ?? placesOf(closing, stretch);
      closings.set(closing, places);
      const place = places.find((start) => start >= end);
      if (place !== undefined) {
        inner = stretch.slice(end, place);
        end = place + closing.length;
      }
    }
    const media = readMedia(name.toLowerCase(), attributes.replace(/\/$/, ""), inner);
    if (media) segments.push(media);
  }
  addMarkdown(stretch.slice(end).replace(strayTag, ""), segments);
}

function addMarkdown(text: string, segments: MessageSegment[]): void {
  const last = segments.at(-1);
  if (last?.kind === "markdown") segments[segments.length - 1] = { kind: "markdown", text: last.text + text };
  else if (text) segments.push({ kind: "markdown", text });
}

function placesOf(closing: string, text: string): number[] {
  return [...text.matchAll(new RegExp(closing, "gi"))].map(({ index }) => index);
}

function readMedia(tagName: string, attributeText: string, inner: string): MessageSegment | null {
  const attributes = readAttributes(attributeText);
  const quoted = attributes.filter(({ isQuoted }) => isQuoted);
  const innerQuoted = readAttributes(inner).filter(({ isQuoted }) => isQuoted);
  const src = asFileAddress(valueOf(sourceNames, quoted) ?? valueOf(sourceNames, attributes) ?? valueOf(["src"], innerQuoted) ?? "");
  if (!src) return null;
  const text = inner.trim();
  const title = valueOf(titleNames, quoted) ?? (text.startsWith("<") ? "" : text);
  const mediaType = mediaTypeOf(tagName, valueOf(["type"], attributes)?.toLowerCase() ?? tagName, src);
  return { kind: "media", mediaType, src, ...(title && { title }) };
}

function readAttributes(text: string): Attribute[] {
  const attributes = [...text.matchAll(attribute)].map(([, name = "", double, single, plain]) => ({
    name: name.toLowerCase(),
    value: double ?? single ?? plain ?? "",
    isQuoted: plain === undefined,
  }));
  return attributes.filter(({ value }) => value.trim());
}

function valueOf(names: readonly string[], attributes: readonly Attribute[]): string | undefined {
  return attributes.find(({ name }) => names.includes(name))?.value;
}

function mediaTypeOf(tagName: string, kind: string, src: string): MediaType {
  const detected = detectMediaType(src);
  if (kind === "audio" || kind.startsWith("audio/")) {
    return detected === "spotify" || detected === "soundcloud" ? detected : "audio";
  }
  if (kind === "img" || kind === "image" || kind.startsWith("image/")) return "image";
  if (kind === "pdf" || kind === "application/pdf") return "pdf";
  if (["file", "text", "code", "csv", "document"].includes(kind)) return detected === "pdf" ? "pdf" : "file";
  if (detected) return detected;
  if (tagName === "audio") return "audio";
  return tagName === "img" ? "image" : "video";
}
