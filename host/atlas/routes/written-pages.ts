import type { Reference } from "./route-tables.ts";

/** What a file tells of pages without any router. */
export interface WrittenPages {
  /** It is a document of its own, and no part of one. */
  isWhole: boolean;
  /** It shows something, as programs of PHP do that are pages. */
  hasMarkup: boolean;
  /** Where it wants to stand; "" for nowhere. */
  address?: string;
  /** A table of the app's own: what it shows at which address. */
  views: { path: string; view: Reference }[];
  /** The app's own addresses to which it leads. */
  links: string[];
}

/** Files that only site generators read. */
export const templateFile = /\.(?:njk|liquid|hbs|webc|md)$/i;

const ownAddress = /^---\r?\n(?:.*\r?\n)*?permalink:[ \t]*(["']?)(.*?)\1[ \t]*\r?\n(?:.*\r?\n)*?---/;
const shownAt = /(?:\b(?:case\s+|={2,3}\s*))?["'`](\/[\w/.:-]*)["'`]\s*(?::|\?|&&)\s*(?:return\s*)?(?:\(\)\s*=>\s*)?<?([A-Z]\w*)/g;
const link = /\b(?:href|to)=\{?["'`](\/(?!\/)[^"'`?#${}]*)["'`]|\b(?:navigate|push|redirect)\(["'`](\/(?!\/)[^"'`?#$]*)["'`]/g;
const extended = /\{%-?\s*(?:extends|include)\s+["']([\w/.-]+)["']/g;
const included = /\b(?:include|require)(?:_once)?\b[\s(]*(?:__DIR__\s*\.\s*)?["']([^"']+\.(?:php|html?))["']/g;

export function writtenPagesIn(file: string, text: string): WrittenPages {
  const [, , address] = templateFile.test(file) || /\.html?$/i.test(file) ? (ownAddress.exec(text) ?? []) : [];
  const views = /\.[jt]sx?$/.test(file) ? Array.from(text.matchAll(shownAt), ([, path = "", name = ""]) => ({ path, view: viewNamed(name, text) })) : [];
  return {
    isWhole: /<!doctype html|<html[\s>]|<title>/i.test(text),
    hasMarkup: /<(?:body|div|form|h1|main|p|section|table|ul)[\s>]/i.test(text),
    ...(address !== undefined && { address: address === "false" ? "" : asRoute(address) }),
    // A single one is mostly something else.
    views: new Set(views.map(({ path }) => path)).size > 1 ? views : [],
    links: [...new Set(Array.from(text.matchAll(link), ([, one, other]) => one ?? other ?? ""))],
  };
}

/** The files that a page of PHP, or a server's template, is put together from. */
export function includedIn(file: string, text: string): string[] {
  if (/\.php$/i.test(file)) return Array.from(text.matchAll(included), ([, name = ""]) => `./${name.replace(/^\.?\//, "")}`);
  // Templates name each other from the top of their folder.
  return /\.html?$/i.test(file) ? Array.from(text.matchAll(extended), ([, name = ""]) => [`./${name}`, `../${name}`]).flat() : [];
}

/** "/teas/{{ tea.slug }}/" is "/teas/:slug". */
function asRoute(address: string): string {
  return address.replace(/\{\{[^}]*?(\w+)(?:\s*\|[^}]*)?\s*\}\}/g, ":$1").replace(/index\.html$/, "").replace(/^\/?/, "/");
}

function viewNamed(name: string, text: string): Reference {
  const byDefault = new RegExp(`\\bimport\\s+${name}\\b[^;"']*from\\s*["']([^"']+)["']`).exec(text)?.[1];
  const named = new RegExp(`\\bimport\\s+(?:\\w+\\s*,\\s*)?\\{[^}]*\\b${name}\\b[^}]*\\}\\s*from\\s*["']([^"']+)["']`).exec(text)?.[1];
  return byDefault ? { module: byDefault, name: "default" } : { module: named ?? "", name };
}
