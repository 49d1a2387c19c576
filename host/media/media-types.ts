/*
 * Decides which content type the browser is told, for local files by their extension and for web
 * answers by what the service claims. Markup and unlisted extensions fall back to plain text, so
 * that a page is shown as letters and not run.
 */
import { extname } from "node:path";

const types: Record<string, string> = {
  mp3: "audio/mpeg", wav: "audio/wav", ogg: "audio/ogg", oga: "audio/ogg", opus: "audio/ogg", m4a: "audio/mp4",
  flac: "audio/flac", aac: "audio/aac", weba: "audio/webm", aiff: "audio/aiff", wma: "audio/x-ms-wma",
  mp4: "video/mp4", m4v: "video/mp4", mov: "video/quicktime", webm: "video/webm", ogv: "video/ogg",
  mkv: "video/x-matroska", avi: "video/x-msvideo", "3gp": "video/3gpp",
  png: "image/png", jpg: "image/jpeg", jpeg: "image/jpeg", gif: "image/gif", webp: "image/webp", svg: "image/svg+xml",
  bmp: "image/bmp", avif: "image/avif", ico: "image/x-icon", tiff: "image/tiff",
  pdf: "application/pdf",
};
const playable = /^(?:audio|video|image)\/[\w.+-]+$|^application\/(?:pdf|ogg|vnd\.apple\.mpegurl|x-mpegurl)$/i;
const readable = /^(?:text\/|application\/(?:json|xml|yaml|csv|sql))/i;

export function mediaTypeOfFile(path: string): string {
  // "Song.MP3" is looked up as "mp3"; "page.html" isn't in the table and becomes plain text.
  return types[extname(path).slice(1).toLowerCase()] ?? "text/plain; charset=utf-8";
}

/** What a service says its answer is, as far as a browser may know it: a page comes as mere text. */
export function harmlessType(type = ""): string {
  // Parameters are cut off first: "text/html; charset=x" is judged as "text/html" and becomes
  // plain text, while "application/zip" becomes mere bytes.
  const [plainType = ""] = type.split(";", 1);
  if (playable.test(plainType.trim())) return plainType.trim();
  return readable.test(plainType.trim()) ? "text/plain; charset=utf-8" : "application/octet-stream";
}
