import { escapePattern } from "#common/text/escape-pattern.ts";
import { mapTexts, shortestHidden, type KnownSecrets } from "./known-secrets.ts";
import { base64Forms, writtenForms } from "./secret-forms.ts";

/** Programs break long values over lines, and put signs before what a shell or JSON would read as its own. */
const gap = /[\s\\]/;
const partLength = 8;
/** Such a part may stand in any text: "postgres", "sk-proj-", "20241224". */
const ordinaryPart = /^(?:[A-Z]?[a-z/._-]+|[A-Z/._-]+|[\d./:_-]+)$/;

/** The owner's secrets in what programs print. The model that reads it may have asked for them in parts, or encoded. */
export class PrintedSecrets {
  readonly #vault: KnownSecrets;
  readonly #known = new Set<string>();
  readonly #whole = new Set<string>();
  readonly #parts = new Set<string>();
  readonly #besideNames = new Map<string, RegExp>();

  constructor(vault: KnownSecrets) {
    this.#vault = vault;
  }

  add(secret: string): void {
    if (secret.length < shortestHidden || this.#known.has(secret)) return;
    this.#known.add(secret);
    const forms = writtenForms(secret);
    // A single word may stand in any text.
    if (!/^\p{L}+$/u.test(secret)) for (const form of forms) this.#whole.add(form);
    for (const form of [...forms, ...base64Forms(secret)]) {
      const { letters } = withoutGaps(form);
      for (let start = 0; start + partLength <= letters.length; start += 1) {
        const part = letters.slice(start, start + partLength);
        if (!ordinaryPart.test(part)) this.#parts.add(part);
      }
    }
  }

  /** With its name before it, a short word is a secret too. */
  addSetting(name: string, secret: string): void {
    this.add(secret);
    const key = `${name}=${secret}`;
    if (this.#besideNames.has(key)) return;
    const values = writtenForms(secret).map(escapePattern).join("|");
    this.#besideNames.set(key, new RegExp(`(\\b${escapePattern(name)}["']?\\s*[:=]\\s*["']?)(?:${values})(?!\\w)`, "g"));
  }

  findIn(text: string): string[] {
    for (const secret of this.#vault.secrets) this.add(secret);
    return [...this.#whole].filter((secret) => text.includes(secret));
  }

  hide<Value>(value: Value): Value {
    for (const secret of this.#vault.secrets) this.add(secret);
    return mapTexts(this.#vault.hide(value), (text) => this.#hideParts(this.#hideWhole(text)));
  }

  #hideWhole(text: string): string {
    let hidden = text;
    for (const secret of this.#whole) hidden = hidden.replaceAll(secret, "•••");
    for (const pattern of this.#besideNames.values()) hidden = hidden.replace(pattern, "$1•••");
    return hidden;
  }

  #hideParts(text: string): string {
    const { letters, places } = withoutGaps(text);
    let [hidden, end, last] = ["", 0, -1];
    for (let start = 0; start + partLength <= letters.length; start += 1) {
      if (!this.#parts.has(letters.slice(start, start + partLength))) continue;
      // Parts of one secret overlap.
      if (start > last) hidden += `${text.slice(end, places[start])}•••`;
      last = start + partLength;
      end = (places[last - 1] ?? 0) + 1;
    }
    return hidden + text.slice(end);
  }
}

function withoutGaps(text: string): { letters: string; places: number[] } {
  const places: number[] = [];
  for (let place = 0; place < text.length; place += 1) if (!gap.test(text.charAt(place))) places.push(place);
  return { letters: text.replace(/[\s\\]/g, ""), places };
}
