import { detectService, type ServiceType } from "./services.ts";

export type MediaType = "audio" | "video" | "image" | "pdf" | "file" | ServiceType;

const endings: [MediaType, string[]][] = [
  ["audio", ["mp3", "wav", "ogg", "oga", "m4a", "flac", "aac", "opus", "weba", "wma", "aiff", "mid", "midi"]],
  ["video", ["mp4", "webm", "mov", "mkv", "m4v", "avi", "ogv", "3gp", "m3u8"]],
  ["image", ["png", "jpg", "jpeg", "gif", "webp", "svg", "bmp", "avif", "ico", "tiff"]],
  ["pdf", ["pdf"]],
  ["file", ["csv", "tsv", "json", "txt", "md", "log", "yaml", "yml", "xml", "sql"]],
];
const typeOfEnding = new Map(endings.flatMap(([type, names]) => names.map((name) => [name, type] as const)));
const dataAddress = /^data:(?:(audio|video|image)\/|application\/(pdf))/i;
const voicePage = /elevenlabs\.io\/(?:app\/)?voice-(?:library|lab)/i;
const pictureAddress = /pollinations\.ai\/(?:prompt|p)\/|images\.unsplash\.com\/photo-|picsum\.photos\/./i;

/** What kind of media an address leads to, as far as the address itself tells. */
export function detectMediaType(address: string): MediaType | undefined {
  const source = address.trim();
  if (/^data:/i.test(source)) {
    const [, medium, pdf] = dataAddress.exec(source) ?? [];
    return (medium ?? pdf)?.toLowerCase() as MediaType | undefined;
  }
  const type = typeOfEnding.get(/\.([a-z0-9]+)$/i.exec(pathOfSource(source))?.[1]?.toLowerCase() ?? "");
  if (type && (type !== "file" || isLocalPath(source))) return type;
  const service = detectService(source);
  if (service) return service;
  if (voicePage.test(source)) return "audio";
  return pictureAddress.test(source) ? "image" : undefined;
}

/** A "file://" address, or a path that begins with a drive letter. */
export function isLocalPath(source: string): boolean {
  return /^(?:file:\/\/|[a-z]:[\\/])/i.test(source);
}

/** The source without what follows the path of an address. In a path of this machine, "?" and "#" belong to a name. */
export function pathOfSource(source: string): string {
  if (/^(?:[a-z]:[\\/]|\/)/i.test(source)) return source.replace(/#L\d+(?:-L?\d+)?$/, "");
  return source.split(/[?#]/, 1)[0] ?? "";
}
