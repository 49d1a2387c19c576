import { escapePattern } from "#common/text/escape-pattern.ts";
import { inPlace } from "./commands-in.ts";
import { programName } from "./files-run.ts";
import { onceForText } from "./once-for-text.ts";

export interface Named {
  /** Each by a name of its own. */
  single: string[];
  /** By a folder or a pattern, those of each. */
  together: (readonly string[])[];
}

const sign = String.raw`[^\s"'\x60()[\]{}<>,;=|&$#!?^%+:\\]`;
/** A path may stand alone, or begin what a program goes on to make: "./steps/${name}". */
const path = new RegExp(`(?:${sign}|::)+`, "g");
const isScript = /\.[cm]?[jt]sx?$/i;
/** There, "cart.total" names a file only in quotes. */
const pathInScript = new RegExp(`(?<!${sign})(?:${sign.replace("[^", "[^/")}*/${sign}*|${sign}+(?=["'\x60]))`, "g");
const pathsIn = onceForText((text): ReadonlySet<string> => new Set(text.match(path)));
const pathsInScript = onceForText((text): ReadonlySet<string> => new Set(text.match(pathInScript)));
const quoted = /(["'`])((?:(?!\1)[^\n\\]){1,120})\1/g;
/** "use Shop::Sum;", "mod prices;", "local m = require 'money'" */
const loaded = /(?:(?:^|\n)[ \t]*|\b(?=\w+\s{0,9}\(?\s{0,9}["']))(?:from|import|include|load|mod|require|source|use|using)\w*[\s("'<]+([\w.:/-]+)/g;
/** "roles:\n  - deploy", in settings */
const value = /(?:^|\n)[ \t]*(?:-|(?:- )?[\w-]+[ \t]*[:=])[ \t]*([\w-]+)[ \t]*(?=\n|$)/g;
const pattern = /(?:^|[/.-])\*|\*(?:[/.-]|$)/;
/** "index.js" alone could be any of them. */
const mostAlike = 5;
const [mostStars, mostPatterns] = [4, 500];

/** Finds a project's files by whatever name a text has for them: seen from its own folder, from the top, or only by the end of their path. */
export class NamedFiles {
  readonly #names: readonly string[];
  readonly #files = new Map<string, string[]>();
  readonly #modules = new Map<string, string[]>();
  readonly #folders = new Map<string, string[]>();
  /** All files below a folder, by its whole path. */
  readonly #within = new Map<string, string[]>();
  readonly #matching = new Map<string, string[]>();

  constructor(names: readonly string[]) {
    this.#names = names;
    for (const name of names) {
      add(this.#files, lastOf(name), name);
      add(this.#modules, lastOf(withoutEnding(name)), name);
      for (let at = name.lastIndexOf("/"); at > 0; at = name.lastIndexOf("/", at - 1)) add(this.#within, name.slice(0, at), name);
    }
    for (const folder of this.#within.keys()) add(this.#folders, lastOf(folder), folder);
    this.#within.set("", names.filter((name) => !name.startsWith("../")));
  }

  /** `file` is the text's own name. */
  in(text: string, file: string): Named {
    const here = inPlace(file, "..");
    const [single, together] = [new Set<string>(), new Set<readonly string[]>()];
    const takeFolder = (name: string) => this.#find(this.#folders, name, here).forEach((folder) => together.add(this.#within.get(folder) ?? []));
    const take = (found: readonly string[]) => found.forEach((one) => single.add(one));
    for (const word of isScript.test(file) ? pathsInScript(text) : pathsIn(text)) {
      if (word === "./") together.add((this.#within.get(here) ?? []).filter((found) => inPlace(found, "..") === here));
      else if (!/[/.]|::/.test(word)) continue;
      else if (pattern.test(word)) together.add(this.#findMatching(word));
      else {
        const name = word.replaceAll("::", "/").replace(/\.+$/, "");
        const found = this.#find(this.#files, name, here);
        // "shop.settings"
        const all = found.length > 0 ? found : this.#find(this.#modules, name.includes("/") ? name : name.replaceAll(".", "/"), here, withoutEnding);
        take(all);
        if (all.length === 0 && name.includes("/")) takeFolder(name);
      }
    }
    for (const [, , name = ""] of text.matchAll(quoted)) {
      if (/\s/.test(name)) take(this.#find(this.#files, name, here));
      else if (!/[/*]/.test(name)) takeFolder(name.replace(/\.$/, ""));
    }
    if (!programName.test(file)) for (const [, name = ""] of text.matchAll(value)) takeFolder(name);
    for (const [, name = ""] of text.matchAll(loaded)) take(this.#find(this.#modules, name.replace(/::|\.(?!\.?\/)/g, "/"), here, withoutEnding));
    return { single: [...single], together: [...together] };
  }

  #find(known: ReadonlyMap<string, readonly string[]>, name: string, here: string, asNamed = (path: string) => path): readonly string[] {
    const alike = known.get(lastOf(name.replace(/\/+$/, "")));
    if (!alike) return [];
    for (const whole of [inPlace(here, name), inPlace(name)]) {
      const exact = alike.filter((path) => asNamed(path) === whole);
      if (exact.length > 0) return exact;
    }
    // "~/money" and "@/money" begin in a folder that some settings name.
    const end = `/${inPlace(name).replace(/^(?:(?:\.\.|[~@])\/)+/, "")}`;
    const some = alike.filter((path) => `/${asNamed(path)}`.endsWith(end));
    return some.length <= mostAlike ? some : [];
  }

  #findMatching(word: string): readonly string[] {
    const parts = inPlace(word).replace(/^(?:\.\.\/)+/, "").split(/(\*+\/?)/);
    // "/**" begins a comment.
    if (!/[^\W_]|[^\0-\x7F]/.test(word)) return [];
    const known = this.#matching.get(word);
    if (known || parts.length > 2 * mostStars + 1 || this.#matching.size > mostPatterns) return known ?? [];
    const any = (stars: string) => (stars.startsWith("**") ? ".*" : stars.endsWith("/") ? "[^/]*/" : "[^/]*");
    const whole = new RegExp(`(?:^|/)${parts.map((part, place) => (place % 2 === 0 ? escapePattern(part) : any(part))).join("")}$`);
    const found = this.#names.filter((name) => whole.test(name));
    this.#matching.set(word, found);
    return found;
  }
}

function add(map: Map<string, string[]>, key: string, value: string): void {
  const known = map.get(key);
  if (known) known.push(value);
  else map.set(key, [value]);
}

function lastOf(path: string): string {
  return path.slice(path.lastIndexOf("/") + 1);
}

/** "cart" for "cart.ts" and "cart/index.ts", as a program names what it loads. */
export function withoutEnding(path: string): string {
  return path.replace(/(?:\/(?:index|package|__main__))?\.\w+$/, "");
}
